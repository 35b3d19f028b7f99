/**
 * With `QZ_SLOW=1 npm test WORD` pages load this first: their frames come late by some random time, as where many programs share the processor,
 * while timers and answers go on.
 */

/** In milliseconds. */
const longest = 250;

const nextFrame = requestAnimationFrame.bind(globalThis);
// A test that holds the timers still gets its frames.
const later = setTimeout.bind(globalThis);
/** @type {Map<number, FrameRequestCallback>} */
const due = new Map();
let [count, isAsked] = [0, false];

globalThis.requestAnimationFrame = (work) => {
  due.set(++count, work);
  if (!isAsked) later(() => nextFrame(draw), Math.random() * longest);
  isAsked = true;
  return count;
};

globalThis.cancelAnimationFrame = (id) => void due.delete(id);

/** @type {Set<{ observer: ResizeObserver, tell: () => void }>} */
const sizes = new Set();

// A frame tells of new sizes once all its work is done.
globalThis.ResizeObserver = class extends ResizeObserver {
  /** @param {ResizeObserverCallback} tell */
  constructor(tell) {
    super((entries) => {
      if (isAsked) sizes.add({ observer: this, tell: () => tell(entries, this) });
      else tell(entries, this);
    });
  }

  /** @override */
  disconnect() {
    super.disconnect();
    for (const each of sizes) if (each.observer === this) sizes.delete(each);
  }
};

/** @param {number} time */
function draw(time) {
  isAsked = false;
  // One of them may cancel another, or ask for the next frame.
  for (const id of [...due.keys()]) {
    const work = due.get(id);
    due.delete(id);
    try {
      work?.(time);
    } catch (error) {
      reportError(error);
    }
  }
  for (const each of [...sizes]) if (sizes.delete(each)) each.tell();
}
