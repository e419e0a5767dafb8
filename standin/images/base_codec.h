/*
 * Declares the call that registers the base image codec.
 */
#pragma once

void RegisterBaseCodec();
