import type { Size } from './PowerUp.ts';

interface Fitted {
  readonly neededSize: Size | undefined;
  takeSize(size: Size): void;
}

const drawn = new Set<Fitted>();

/** Gives a component the size of what it has just drawn. All are measured together, so that the page is laid out once for them. */
export function fitSoon(component: Fitted): void {
  if (drawn.size === 0) queueMicrotask(fitAll);
  drawn.add(component);
}

function fitAll(): void {
  const sizes = Array.from(drawn, (component) => [component, component.neededSize] as const);
  drawn.clear();
  for (const [component, size] of sizes) if (size) component.takeSize(size);
}
