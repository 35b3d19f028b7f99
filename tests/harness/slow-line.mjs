import { Server } from 'node:http';

/**
 * The service loads this first with `QZ_SLOW=1 npm test WORD`, and so does a test that runs one itself: each request and each answer is under
 * way for some random time. Requests may overtake one another, while messages of one WebSocket keep their order.
 */

/** In milliseconds. */
const longest = { request: 150, answer: 400 };
/** What follows an answer so soon is the rest of it. */
const sameAnswer = 15;

/** @param {number} most @param {() => void} act */
const soon = (most, act) => setTimeout(act, Math.random() * most);

/** @type {WeakSet<import('node:net').Socket>} */
const slowed = new WeakSet();

/** @param {import('node:net').Socket} socket */
function delayAnswers(socket) {
  if (slowed.has(socket)) return;
  slowed.add(socket);
  let last = 0;
  for (const name of /** @type {const} */ (['_write', '_writev'])) {
    const write = /** @type {Function} */ (socket[name]);
    // The socket holds back what else is written until this has left.
    socket[name] = (/** @type {unknown[]} */ ...given) => {
      const tell = /** @type {Function} */ (given.pop());
      const left = (/** @type {unknown[]} */ ...result) => {
        last = Date.now();
        tell(...result);
      };
      const go = () => write.call(socket, ...given, left);
      if (Date.now() - last < sameAnswer) go();
      else soon(longest.answer, go);
    };
  }
}

// Every program that the application starts loads it.
if (process.argv[1]?.endsWith('service.js')) slowDown();

/** Has all servers of this process answer so. */
export function slowDown() {
  const emit = /** @type {Function} */ (Server.prototype.emit);
  Server.prototype.emit = function (/** @type {string} */ event, /** @type {any[]} */ ...given) {
    if (event === 'upgrade') delayAnswers(given[1]);
    if (event !== 'request') return emit.call(this, event, ...given);
    // The answer has no socket yet while the one before it is on its way.
    delayAnswers(given[0].socket);
    soon(longest.request, () => emit.call(this, event, ...given));
    return true;
  };
}
