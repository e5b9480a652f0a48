// How all that belongs to one user, or to one meeting, ends at once.
#pragma once

#include <utility>

namespace quol_apps {

// What ends together stands in a plain record, which its class inherits: the members are reached as if they were the class's
// own, and a new one ends with the others because it stands there. Answers what was in it, for those who have to be told; by
// the time that goes, the class has forgotten it.
template <class Record>
Record EndRecord(Record& record) {
  return std::exchange(record, {});
}

}  // namespace quol_apps
