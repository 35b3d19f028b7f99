import { afterPaint } from '#common/utils/next-frame.ts';
import type { OneStep } from '../../model/undo/OneStep.ts';

interface Fitted {
  /** Takes its size now: as a part of the step, or, without one, as every window finds it for itself. */
  fitNow(step?: OneStep): void;
}

const waiting = new Map<Fitted, OneStep | undefined>();

/** Gives a component its size in a frame of its own: to lay out one of thousands of cells takes the browser a whole one. */
export function fitInTurns(component: Fitted, step?: OneStep): void {
  const isUnderWay = waiting.size > 0;
  waiting.set(component, step ?? waiting.get(component));
  if (!isUnderWay) void fitAll();
}

async function fitAll(): Promise<void> {
  while (waiting.size > 0) {
    await afterPaint();
    const [[component, step] = []] = waiting;
    try {
      component?.fitNow(step);
    } catch (error) {
      reportError(error);
    }
    if (component) waiting.delete(component);
  }
}
