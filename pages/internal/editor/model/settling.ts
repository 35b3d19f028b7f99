interface Moved {
  settle(): void;
}

const moved = new Set<Moved>();

/** Settles a moved component once the browser is idle, together with all others: the page is repainted each time. */
export function settleSoon(component: Moved): void {
  if (moved.size === 0) requestIdleCallback(settleAll);
  moved.add(component);
}

function settleAll(): void {
  const all = [...moved];
  moved.clear();
  for (const component of all) component.settle();
}
