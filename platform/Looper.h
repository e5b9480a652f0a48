// Loops, and handles that wake them. A loop has a thread of its own, unless the client runs loops on its main thread.
#pragma once

struct ml_loop_t;
struct ml_async_t;

ml_loop_t* ml_loop_create(int kind);
// No callback runs afterwards. Waits for one that is running on the loop's thread: call it without a lock.
void ml_loop_release(ml_loop_t* loop);

ml_async_t* ml_async_create(ml_loop_t* loop, void (*callback)(ml_async_t*));
void ml_async_set_data(ml_async_t* async, void* data);
void* ml_async_get_data(ml_async_t* async);
// From any thread. Several posts may end in one call, but a call always follows the last of them.
void ml_async_post(ml_async_t* async);
void ml_async_free(ml_async_t* async);  // as ml_loop_release

namespace platform {

// For loops that are made from now on. Pages live on the main thread: a loop there spares each of their calls two changes
// of thread, which cost more than the call itself. The price is that windows wait while a task runs.
void RunLoopsOnMainThread(bool onMainThread);

}  // namespace platform
