import { hostOperations } from '#contract/powerups/host.ts';

/**
 * Gives a page `powerupInterface`, with an operation for each that the editor has. A function among the arguments is called with the answer,
 * which the promise holds too. `powerupInterface.listen(method, work)` hears "receiveMessage", "refresh" and "reinitialise".
 */
export const hostScript = `(() => {
  const waiting = new Map();
  const listeners = new Map();
  let last = 0;
  const call = (name) => (...given) => new Promise((resolve) => {
    const callback = given.find((value) => typeof value === 'function');
    const id = ++last;
    waiting.set(id, (value) => { resolve(value); callback?.(value); });
    parent.postMessage({ powerupCall: { id, name, values: given.filter((value) => value !== callback) } }, '*');
  });
  addEventListener('message', ({ source, data }) => {
    if (source !== parent || !data) return;
    const { powerupAnswer: answer, method } = data;
    if (answer) {
      const take = waiting.get(answer.id);
      waiting.delete(answer.id);
      take?.(answer.value);
    } else for (const work of listeners.get(method) ?? []) work(method === 'receiveMessage' ? data.value : data.data);
  });
  const listen = (method, work) => listeners.set(method, [...(listeners.get(method) ?? []), work]);
  const names = ${JSON.stringify(Object.keys(hostOperations))};
  globalThis.powerupInterface = Object.freeze({ ...Object.fromEntries(names.map((name) => [name, call(name)])), listen });
  // The window hears no key that is pressed here. What the page itself makes of it comes first.
  addEventListener('keydown', (event) => setTimeout(() => event.key === 'Escape' && !event.isComposing && !event.defaultPrevented && call('escape')()));
})();
`;
