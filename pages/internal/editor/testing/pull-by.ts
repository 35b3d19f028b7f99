/** Presses the middle of an element of a frame, moves the pointer that far, and lets go. */
export function pullBy(element: HTMLElement | undefined, dx: number, dy: number): void {
  const { x = 0, y = 0, width = 0, height = 0 } = element?.getBoundingClientRect() ?? {};
  const point = (type: string, way: number) =>
    element?.dispatchEvent(
      new PointerEvent(type, { bubbles: true, clientX: x + width / 2 + dx * way, clientY: y + height / 2 + dy * way }),
    );
  point('pointerdown', 0);
  point('pointermove', 1);
  point('pointerup', 1);
}
