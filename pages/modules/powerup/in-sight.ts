/** A stretch of the page from top to bottom, in its own pixels. */
export interface Band {
  readonly top: number;
  readonly bottom: number;
}

/** The part of the frame that the window around it shows: a frame that fits its content may be far higher. */
export function bandInSight(): Band {
  const box = frameElement?.getBoundingClientRect();
  if (!box?.height) return { top: 0, bottom: innerHeight };
  const inFrame = (y: number) => ((y - box.top) * innerHeight) / box.height;
  return { top: Math.max(0, inFrame(0)), bottom: Math.min(innerHeight, inFrame(parent.innerHeight)) };
}

/** Calls back when that part has moved by `step` pixels, at the latest. The page hears nothing of the canvas, so it watches marks on itself. */
export function followSight(step: number, moved: () => void, signal: AbortSignal): void {
  const observer = new IntersectionObserver(moved);
  const marks = document.documentElement.appendChild(document.createElement('div'));
  marks.style = `position: fixed; inset: 0; display: grid; grid-auto-rows: ${step}px; visibility: hidden`;
  const extend = () => {
    while (marks.childElementCount * step < innerHeight) observer.observe(marks.appendChild(document.createElement('i')));
  };
  extend();
  addEventListener('resize', extend, { signal });
  signal.addEventListener('abort', () => observer.disconnect());
}
