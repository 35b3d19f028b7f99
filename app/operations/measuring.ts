import type { MeasuringOperations } from '../../contract/main/measuring.ts';
import type { Implementation } from './asker.ts';

/** A page whose pictures do not come is measured without them; one that still takes longer hangs. */
const longest = 30_000;

export const measuringOperations: Implementation<MeasuringOperations> = {
  async htmlToPaintObjectsJson({ shell }, html, width = 1280) {
    const window = await shell.openWindow('measure.html', { hidden: true });
    const ending = setTimeout(() => void window.destroy().catch(console.error), longest);
    try {
      await window.whenTrue(`'measureHTML' in globalThis`);
      return String(await window.evaluate(`measureHTML(${JSON.stringify(html)}, ${Number(width)})`));
    } finally {
      clearTimeout(ending);
      if (!window.isClosed) await window.destroy().catch(console.error);
    }
  },
};
