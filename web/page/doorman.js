// A worker that tells other tabs that the profile of its name is taken, also while the game is busy loading.
const channel = new BroadcastChannel(self.name);
channel.onmessage = ({ data }) => data === "whose" && channel.postMessage("mine");
