/*
 * Encodes and decodes Base64 and computes SHA-256 sums of memory or of a file. The sum collects
 * bytes into 64-byte blocks and mixes each full block into eight state words, so a file can be fed
 * through it in pieces. Base64 works on groups of 24 bits, three bytes against four digits.
 */
#include "platform/Encoding.h"

#include <bit>
#include <cstring>
#include <fstream>
#include <vector>

#include "platform/Convert.h"

namespace {

constexpr std::string_view kAlphabet = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/";

// FIPS 180-4.
class Sha256Sum {
 public:
  // Between calls mFilled stays below 64, as a full block is worked in at once. The bytes may come
  // in pieces of any size.
  void Add(std::string_view bytes) {
    mLength += bytes.size();
    while (!bytes.empty()) {
      const size_t count = std::min(bytes.size(), sizeof mBlock - mFilled);
      std::memcpy(mBlock + mFilled, bytes.data(), count);
      bytes.remove_prefix(count);
      if ((mFilled += count) == sizeof mBlock) Take();
    }
  }

  std::array<uint8_t, 32> End() {
    // Taken before the padding, which Add would count as well. A message of 3 bytes gets 0x80, 52
    // zeros and the 8-byte length, 64 in all; one of 60 fills its block with 3 zeros and needs a
    // second. An object gives one sum, since this changes its state.
    const uint64_t bits = mLength * 8;
    Add(std::string_view("\x80", 1));
    while (mFilled != 56) Add(std::string_view("\0", 1));
    char size[8];
    for (int i = 0; i < 8; ++i) size[i] = static_cast<char>(bits >> (56 - 8 * i));
    Add({size, 8});
    std::array<uint8_t, 32> sum;
    for (size_t i = 0; i < sum.size(); ++i) sum[i] = static_cast<uint8_t>(mState[i / 4] >> (24 - 8 * (i % 4)));
    return sum;
  }

 private:
  void Take() {
    static constexpr uint32_t kRounds[64] = {
        0x428a2f98, 0x71374491, 0xb5c0fbcf, 0xe9b5dba5, 0x3956c25b, 0x59f111f1, 0x923f82a4, 0xab1c5ed5,
        0xd807aa98, 0x12835b01, 0x243185be, 0x550c7dc3, 0x72be5d74, 0x80deb1fe, 0x9bdc06a7, 0xc19bf174,
        0xe49b69c1, 0xefbe4786, 0x0fc19dc6, 0x240ca1cc, 0x2de92c6f, 0x4a7484aa, 0x5cb0a9dc, 0x76f988da,
        0x983e5152, 0xa831c66d, 0xb00327c8, 0xbf597fc7, 0xc6e00bf3, 0xd5a79147, 0x06ca6351, 0x14292967,
        0x27b70a85, 0x2e1b2138, 0x4d2c6dfc, 0x53380d13, 0x650a7354, 0x766a0abb, 0x81c2c92e, 0x92722c85,
        0xa2bfe8a1, 0xa81a664b, 0xc24b8b70, 0xc76c51a3, 0xd192e819, 0xd6990624, 0xf40e3585, 0x106aa070,
        0x19a4c116, 0x1e376c08, 0x2748774c, 0x34b0bcb5, 0x391c0cb3, 0x4ed8aa4a, 0x5b9cca4f, 0x682e6ff3,
        0x748f82ee, 0x78a5636f, 0x84c87814, 0x8cc70208, 0x90befffa, 0xa4506ceb, 0xbef9a3f7, 0xc67178f2};
    uint32_t words[64];
    for (int i = 0; i < 16; ++i)
      words[i] = uint32_t{mBlock[4 * i]} << 24 | mBlock[4 * i + 1] << 16 | mBlock[4 * i + 2] << 8 | mBlock[4 * i + 3];
    for (int i = 16; i < 64; ++i) {
      const uint32_t a = words[i - 15], b = words[i - 2];
      words[i] = words[i - 16] + words[i - 7] + (std::rotr(a, 7) ^ std::rotr(a, 18) ^ a >> 3) +
                 (std::rotr(b, 17) ^ std::rotr(b, 19) ^ b >> 10);
    }
    auto [a, b, c, d, e, f, g, h] = mState;
    for (int i = 0; i < 64; ++i) {
      const uint32_t one =
          h + (std::rotr(e, 6) ^ std::rotr(e, 11) ^ std::rotr(e, 25)) + ((e & f) ^ (~e & g)) + kRounds[i] + words[i];
      const uint32_t two = (std::rotr(a, 2) ^ std::rotr(a, 13) ^ std::rotr(a, 22)) + ((a & b) ^ (a & c) ^ (b & c));
      // Runs from h down to a, so each word takes its neighbour's value before that is replaced.
      h = g, g = f, f = e, e = d + one, d = c, c = b, b = a, a = one + two;
    }
    const std::array<uint32_t, 8> worked{a, b, c, d, e, f, g, h};
    for (size_t i = 0; i < mState.size(); ++i) mState[i] += worked[i];
    mFilled = 0;
  }

  std::array<uint32_t, 8> mState{0x6a09e667, 0xbb67ae85, 0x3c6ef372, 0xa54ff53a,
                                 0x510e527f, 0x9b05688c, 0x1f83d9ab, 0x5be0cd19};
  uint8_t mBlock[64];
  size_t mFilled = 0;
  uint64_t mLength = 0;
};

}  // namespace

namespace platform {

std::string Base64Encode(std::string_view bytes) {
  std::string out;
  out.reserve((bytes.size() + 2) / 3 * 4);
  for (size_t i = 0; i < bytes.size(); i += 3) {
    const size_t count = std::min<size_t>(3, bytes.size() - i);
    uint32_t group = 0;
    for (size_t k = 0; k < 3; ++k) group = group << 8 | (k < count ? static_cast<uint8_t>(bytes[i + k]) : 0);
    // The one byte "M", 0x4D, makes the group 0x4D0000 and the digits 19 and 16, so "TQ", and two
    // signs of padding follow.
    for (size_t k = 0; k < 4; ++k) out += k <= count ? kAlphabet[group >> (18 - 6 * k) & 63] : '=';
  }
  return out;
}

std::optional<std::string> Base64Decode(std::string_view text) {
  static const auto kValues = [] {
    std::array<int8_t, 256> values;
    values.fill(-1);
    for (size_t i = 0; i < kAlphabet.size(); ++i) values[static_cast<uint8_t>(kAlphabet[i])] = static_cast<int8_t>(i);
    return values;
  }();
  std::string out;
  out.reserve(text.size() / 4 * 3);
  uint32_t group = 0;
  size_t digits = 0, padding = 0;
  for (const char c : text) {
    if (c == ' ' || c == '\t' || c == '\n' || c == '\r') continue;
    if (c == '=') {
      ++padding;
      continue;
    }
    const int value = kValues[static_cast<uint8_t>(c)];
    if (value < 0 || padding > 0) return std::nullopt;
    // Older digits may run out at the top, since only the lowest 24 bits are read.
    group = group << 6 | static_cast<uint32_t>(value);
    if (++digits % 4 == 0)
      for (int shift = 16; shift >= 0; shift -= 8) out += static_cast<char>(group >> shift);
  }
  const size_t rest = digits % 4;
  // One digit left over holds 6 bits, too few for a byte. Padding may be left out, but what is
  // there has to complete the group: "TQ" and "TQ==" pass, "TQ=" doesn't.
  if (rest == 1 || padding > 2 || (padding > 0 && (rest + padding) != 4)) return std::nullopt;
  // Two digits give 12 bits and one byte, three give 18 and two; the low bits left over are
  // dropped. "TQ" is 1232, and shifted by 4 that is 77, "M".
  for (size_t k = 0; k + 1 < rest; ++k) out += static_cast<char>(group >> (6 * rest - 8 * (k + 1)));
  return out;
}

std::array<uint8_t, 32> Sha256(std::string_view bytes) {
  Sha256Sum sum;
  sum.Add(bytes);
  return sum.End();
}

std::optional<std::string> Sha256OfFile(const Text& path) {
  std::ifstream file(path.c_str(), std::ios::binary);
  if (!file) return std::nullopt;
  Sha256Sum sum;
  std::vector<char> buffer(1 << 16);
  // A short last read fails, yet its bytes count; the read after it brings none and ends the loop.
  // Only bad() tells a read error from the end of the file.
  while (file.read(buffer.data(), static_cast<std::streamsize>(buffer.size())), file.gcount() > 0)
    sum.Add({buffer.data(), static_cast<size_t>(file.gcount())});
  if (file.bad()) return std::nullopt;
  const auto bytes = sum.End();
  return Kor::StringToHex(Text(reinterpret_cast<const char*>(bytes.data()), bytes.size())).Str();
}

}  // namespace platform
