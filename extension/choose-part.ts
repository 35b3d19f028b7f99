// Runs in the page of which a part is taken.

export interface ChosenPart {
  readonly x: number;
  readonly y: number;
  readonly width: number;
  readonly height: number;
  /** The width of the window in which the part was chosen. */
  readonly windowWidth: number;
}

const smallest = 4;

Object.assign(globalThis, { choosePart });

/** A click takes the element under the pointer, a drag any part of what shows. Null when the user gives up. */
function choosePart(): Promise<ChosenPart | null> {
  const end = new AbortController();
  const cover = document.createElement('div');
  const frame = document.createElement('div');
  Object.assign(cover.style, { position: 'fixed', inset: '0', zIndex: '2147483647', cursor: 'crosshair', background: '#1a24201f' });
  Object.assign(frame.style, { position: 'fixed', outline: '2px solid #008f68', background: '#008f6826', pointerEvents: 'none' });
  cover.append(frame);
  document.documentElement.append(cover);
  let from: { x: number; y: number } | undefined;
  let box = new DOMRect();
  const show = (next: DOMRect) => {
    box = next;
    Object.assign(frame.style, { left: `${box.x}px`, top: `${box.y}px`, width: `${box.width}px`, height: `${box.height}px` });
  };
  const elementAt = (x: number, y: number) => document.elementsFromPoint(x, y).find((element) => !cover.contains(element));

  return new Promise<ChosenPart | null>((resolve) => {
    const options = { signal: end.signal, capture: true };
    const finish = (part: ChosenPart | null) => {
      end.abort();
      cover.remove();
      // The next picture of the page is to be without the frame.
      requestAnimationFrame(() => requestAnimationFrame(() => resolve(part)));
    };
    cover.addEventListener(
      'pointermove',
      ({ clientX: x, clientY: y }) => {
        const isDrag = from && Math.hypot(x - from.x, y - from.y) >= smallest;
        if (from && isDrag) show(new DOMRect(Math.min(x, from.x), Math.min(y, from.y), Math.abs(x - from.x), Math.abs(y - from.y)));
        else if (!from) show(elementAt(x, y)?.getBoundingClientRect() ?? new DOMRect());
      },
      options,
    );
    cover.addEventListener(
      'pointerdown',
      ({ clientX: x, clientY: y, pointerId }) => {
        from = { x, y };
        show(elementAt(x, y)?.getBoundingClientRect() ?? new DOMRect());
        cover.setPointerCapture(pointerId);
      },
      options,
    );
    cover.addEventListener(
      'pointerup',
      () => {
        const [x, y] = [Math.max(0, box.left), Math.max(0, box.top)];
        const [width, height] = [Math.min(innerWidth, box.right) - x, Math.min(innerHeight, box.bottom) - y];
        finish(width >= smallest && height >= smallest ? { x, y, width, height, windowWidth: innerWidth } : null);
      },
      options,
    );
    addEventListener('keydown', (event) => event.key === 'Escape' && finish(null), options);
  });
}
