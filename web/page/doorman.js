// A worker that tells other tabs that its profile is taken, also while the game is busy loading.
const channel = new BroadcastChannel(self.name);
channel.onmessage = ({ data }) => data === "whose" && channel.postMessage("mine");
