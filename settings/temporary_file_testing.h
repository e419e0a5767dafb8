/*
 * Gives a test a file of its own in GoogleTest's temporary folder and removes it in the
 * destructor. It has one open reference at most, since opening it again closes the one before.
 */
#pragma once

#include <gtest/gtest.h>

#include "host/files.h"

// A file that goes with the test.
class TemporaryFile {
 public:
  TemporaryFile() {
    std::snprintf(file_.path, sizeof file_.path, "%sstdc_test_XXXXXX", testing::TempDir().c_str());
    // mkstemp creates the file and puts its name into the path. Its descriptor is not needed,
    // because the host opens the file by path.
    close(mkstemp(file_.path));
  }
  ~TemporaryFile() {
    Close();
    std::remove(file_.path);
  }
  i16 OpenToRead() { return Open(1); }
  i16 OpenToWrite() { return Open(3); }

 private:
  i16 Open(i8 access) {
    Close();
    EXPECT_EQ(HostFileOpen(&file_, access, &reference_), kSuccess);
    return reference_;
  }
  void Close() {
    // Zeroed as it is closed, so that a second call does nothing.
    if (reference_) HostFileClose(std::exchange(reference_, 0));
  }

  FileSpec file_;
  i16 reference_ = 0;
};
