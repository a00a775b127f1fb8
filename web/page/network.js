// Requests and websockets for src/engine/net/client_web.cpp.
const MOST_KEPT_ALIVE = 60000; // bytes that a browser still sends for a page that is gone
const BROKEN = 1006;
const decoder = new TextDecoder();

export class Network {
  #program;
  #channels = new Map();
  #unread = 0; // bytes that came since the last frame

  constructor(program) {
    this.#program = program;
  }

  async fetch(id, { url, method, headers, seconds, most }, body) {
    let status = 0;
    let answer;
    try {
      const response = await fetch(url, {
        method,
        headers,
        body: method === "GET" ? undefined : body,
        cache: "no-store",
        credentials: "omit",
        keepalive: document.hidden && body.length < MOST_KEPT_ALIVE,
        signal: AbortSignal.timeout(seconds * 1000),
      });
      answer = new Uint8Array(await response.arrayBuffer());
      if (answer.length > most) throw new Error("the answer is too long");
      status = response.status;
    } catch (error) {
      answer = `no answer from ${new URL(url).host}: ${error.message}`;
    }
    this.#program.call("RequestAnswered", id, status, answer);
  }

  open(id, url, seconds, backlog) {
    const channel = { backlog };
    this.#channels.set(id, channel);
    try {
      channel.socket = new WebSocket(url);
    } catch (error) {
      this.#end(id, BROKEN, error.message);
      return;
    }
    const { socket } = channel;
    const limit = setTimeout(() => socket.readyState === WebSocket.CONNECTING && this.#end(id, BROKEN, "no connection: timed out"), seconds * 1000);
    socket.binaryType = "arraybuffer";
    socket.onopen = () => {
      clearTimeout(limit);
      this.#program.call("ChannelOpened", id);
    };
    socket.onmessage = ({ data }) => {
      const message = typeof data === "string" ? data : new Uint8Array(data);
      this.#unread += message.length;
      if (this.#unread > backlog) this.#end(id, BROKEN, "the game was away for too long");
      else this.#program.call("ChannelReceived", id, message);
    };
    socket.onclose = ({ code }) => {
      const broke = code === BROKEN && !channel.closeCode;
      this.#end(id, channel.closeCode ?? code, broke ? `no connection to ${new URL(url).host}` : "");
    };
  }

  send(id, bytes, binary) {
    const channel = this.#channels.get(id);
    if (channel?.socket.readyState !== WebSocket.OPEN) return;
    if (channel.socket.bufferedAmount > channel.backlog) this.#end(id, BROKEN, "the server doesn't read");
    else channel.socket.send(binary ? bytes : decoder.decode(bytes));
  }

  close(id, code) {
    const channel = this.#channels.get(id);
    if (!channel || channel.closeCode) return;
    channel.closeCode = channel.socket.readyState === WebSocket.CONNECTING ? BROKEN : code;
    channel.socket.close(code >= 3000 && code < 5000 ? code : 1000); // a page may send no other codes
  }

  closeAll() {
    for (const id of this.#channels.keys()) this.close(id, 1000);
  }

  // The game has read all messages. A hidden tab may get no frames for long, and then they pile up.
  frameEnded() {
    this.#unread = 0;
  }

  // Tells the game a moment later, because the game may be in the middle of a call to this class.
  #end(id, code, error) {
    const channel = this.#channels.get(id);
    if (!this.#channels.delete(id)) return;
    if (channel.socket) {
      channel.socket.onopen = channel.socket.onmessage = channel.socket.onclose = null;
      channel.socket.close();
    }
    queueMicrotask(() => this.#program.call("ChannelEnded", id, code, error));
  }
}
