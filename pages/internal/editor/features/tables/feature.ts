import type { Feature } from '../Feature.ts';
import { Lazy } from '../Lazy.ts';

const controller = new Lazy('gridEditor', async () => (await import('./QZ_AdvancedGridEditor.ts')).QZ_AdvancedGridEditor);

/** Editing the cells, rows and columns of a table where it stands. A double click on the table opens it. */
export const tables: Feature = { controller, viewChanged: () => qz_main.gridEditor?.remove() };
