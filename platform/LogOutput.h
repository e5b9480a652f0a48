// VEXA_LOG=1 in the environment sends the log to the error output, too.
#pragma once

namespace platform {

bool IsLogShown();

}  // namespace platform
