// The voices of src/engine/audio/sound_card_web.cpp: each a clip, a gain and a place between the ears, all into one limiter.
import { ifAllowed, onGesture } from "./host.js";

const MOST_VOICES = 160;
const GLIDE = 0.012; // seconds; a sudden change of loudness clicks
const LOUDNESS = 0.82; // takes back the 1.7 dB that the limiter adds

export class Voices {
  context;
  output; // the last node before the loudspeakers
  #input;
  #voices = new Map();
  #paths = []; // of voices that have ended, for the next ones: Safari keeps what an ended voice leaves for a long time
  #last = 0;

  // A browser keeps quiet until the player has touched the page, so the audio only begins then.
  open(sampleRate) {
    if (!window.AudioContext) return false;
    onGesture(() => {
      if (!this.context && navigator.userActivation?.hasBeenActive !== false) this.#begin(sampleRate);
      this.#wake();
    });
    document.addEventListener("visibilitychange", () => (document.hidden ? this.silence() : this.#wake()));
    if (navigator.userActivation?.hasBeenActive) this.#begin(sampleRate);
    return true;
  }

  #begin(sampleRate) {
    this.context = new AudioContext({ sampleRate });
    this.#input = new DynamicsCompressorNode(this.context, { threshold: -3, knee: 0, ratio: 20, attack: 0.002, release: 0.2 });
    this.output = new GainNode(this.context, { gain: LOUDNESS });
    this.#input.connect(this.output).connect(this.context.destination);
  }

  #wake() {
    if (this.context?.state !== "suspended" || this.ended) return;
    this.output.gain.value = 0; // all sounds go on in the middle of their waves, which clicks, so they fade in
    this.output.gain.setTargetAtTime(LOUDNESS, this.context.currentTime, GLIDE / 3);
    ifAllowed("sound", this.context.resume());
  }

  silence() {
    ifAllowed("to rest its sound", this.context?.suspend());
  }

  // Returns 0 while there is no sound. The game then keeps the time by itself, and asks again.
  start({ buffer, seconds }, offset, gain, pitch, pan, loop) {
    const { context } = this;
    if (context?.state !== "running" || this.#voices.size >= MOST_VOICES) return 0;
    const source = new AudioBufferSourceNode(context, { buffer, playbackRate: pitch, loop, loopEnd: seconds < buffer.duration ? seconds : 0 });
    const path = (buffer.numberOfChannels === 1 && this.#paths.pop()) || this.#newPath(buffer.numberOfChannels);
    path.loudness.gain.value = offset > 0 ? 0 : gain; // a wave that begins in its middle clicks, so it fades in
    if (path.place) path.place.pan.value = pan;
    source.connect(path.loudness);
    const ended = new Promise((resolve) => (source.onended = resolve));
    source.start(0, offset);
    // Only now: the browser plays on beside this thread, and would be through with the fade before the sound begins.
    if (offset > 0) path.loudness.gain.setTargetAtTime(gain, context.currentTime, GLIDE);
    this.#voices.set(++this.#last, { source, seconds, path, ended, gain, pitch, pan, offset, since: context.currentTime });
    return this.#last;
  }

  #newPath(channels) {
    const loudness = new GainNode(this.context), place = channels === 1 ? new StereoPannerNode(this.context) : null;
    if (place) loudness.connect(place);
    (place ?? loudness).connect(this.#input);
    return { loudness, place };
  }

  // The game may go on changing a voice that has ended. So its path is free only once the game has left it, too.
  async #leave(id) {
    const { source, path, ended } = this.#voices.get(id);
    this.#voices.delete(id);
    await ended;
    source.disconnect();
    if (!path.place) return path.loudness.disconnect();
    path.loudness.gain.cancelScheduledValues(0);
    path.place.pan.cancelScheduledValues(0);
    this.#paths.push(path);
  }

  change(id, gain, pitch, pan, loop) {
    const voice = this.#voices.get(id);
    const now = this.context.currentTime;
    if (gain !== voice.gain) voice.path.loudness.gain.setTargetAtTime(gain, now, GLIDE);
    if (pan !== voice.pan) voice.path.place?.pan.setTargetAtTime(pan, now, GLIDE);
    if (pitch !== voice.pitch) {
      voice.offset = this.offset(id);
      voice.since = now;
      voice.source.playbackRate.value = pitch;
    }
    voice.source.loop = loop;
    voice.gain = gain;
    voice.pitch = pitch;
    voice.pan = pan;
  }

  // The clip's present place, worked out here because the browser doesn't tell it.
  offset(id) {
    const { source, seconds, offset, since, pitch } = this.#voices.get(id);
    const reached = offset + (this.context.currentTime - since) * pitch;
    return source.loop ? reached % seconds : Math.min(reached, seconds);
  }

  stop(id) {
    const { source, path } = this.#voices.get(id);
    const now = this.context.currentTime;
    path.loudness.gain.setTargetAtTime(0, now, GLIDE / 3);
    source.stop(now + 2 * GLIDE);
    this.#leave(id);
  }

  // Lets a sound end. A song's buffer may be longer, and soon holds another song, which this voice would play on.
  finish(id) {
    const { source, seconds, pitch } = this.#voices.get(id);
    source.loop = false;
    source.stop(this.context.currentTime + (seconds - this.offset(id)) / pitch + 2 * GLIDE);
    this.#leave(id);
  }

  plays(buffer) {
    return [...this.#voices.values()].some(({ source }) => source.buffer === buffer);
  }

  // For tests to listen in.
  get playing() {
    return [...this.#voices.values()].map(({ seconds, path }) => ({ seconds, output: path.loudness }));
  }
}
