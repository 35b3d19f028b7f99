import type { Builder } from './AIToolsController.ts';
import { addComponent } from './add-component.ts';
import { writeText } from './write-text.ts';

/** The layout engine and the looks of diagrams load with the first one. */
const diagram: Builder = async (...given) => (await import('./diagrams/draw-diagram.ts')).drawDiagram(...given);

/** Who shows what came, by its `aitype`. A large builder loads its code by `import()`. */
export const builders: Readonly<Record<string, Builder>> = {
  gencomp: addComponent,
  genflow: diagram,
  gencloudarchitecture: diagram,
  gendbdiagram: diagram,
  gensequence: diagram,
  gentext: writeText,
};
