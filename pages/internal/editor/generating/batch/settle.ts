import type { QZ_Component } from '../../model/QZ_Component.ts';

const [step, calm, patience, patienceWithWork] = [150, 900, 4000, 30_000];

/** Ends when what loads or grows by itself has kept its size for a while. Where nothing does, it ends at once. */
export async function whenSettled(components: readonly QZ_Component[], signal: AbortSignal): Promise<void> {
  const growing = components.filter((component) => 'embedLoaded' in component);
  const isBusy = () => growing.some((component) => Reflect.get(component, 'genInFlight') === true);
  const sizes = () => growing.map(({ width, height }) => `${width} ${height}`).join();
  const start = performance.now();
  let [calmSince, before] = [start, sizes()];
  while (growing.length > 0 && !signal.aborted) {
    await new Promise((resolve) => setTimeout(resolve, step));
    const [now, present] = [performance.now(), sizes()];
    if (isBusy() || present !== before || growing.some((component) => Reflect.get(component, 'embedLoaded') === false)) calmSince = now;
    before = present;
    if (now - calmSince >= calm || now - start >= (isBusy() ? patienceWithWork : patience)) return;
  }
}
