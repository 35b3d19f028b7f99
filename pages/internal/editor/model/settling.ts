interface Moved {
  settle(): void;
}

const moved = new Set<Moved>();

/** Once the browser has nothing else to do. All of them together: the page is painted anew for each time. */
export function settleSoon(component: Moved): void {
  if (moved.size === 0) requestIdleCallback(settleAll);
  moved.add(component);
}

function settleAll(): void {
  const all = [...moved];
  moved.clear();
  for (const component of all) component.settle();
}
