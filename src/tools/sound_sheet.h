#pragma once
// Sounds to look at and to play elsewhere: spectrograms, WAV files.
#include <span>
#include <string>
#include <vector>

#include "engine/audio/synthesis.h"

std::vector<double> Spectrum(std::span<const float> samples, size_t size);  // from 0 to half the sample rate
void WriteWav(const std::string& path, const engine::Sound& sound);
void SaveSheet(const std::string& path, const std::vector<std::pair<std::string, engine::Samples>>& sounds,
               int across = 6, int width = 250);
