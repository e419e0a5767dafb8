#pragma once

#include "standin/dialogs/dialog_window.h"

// A dialog in words, for tests and the command; standin/dialog_orders.h says what they get.

std::string DescribeItem(const DialogWindow& dialog, i16 number);
std::string ListItems(const DialogWindow& dialog);
std::string ListLayoutFaults(const DialogWindow& dialog);
