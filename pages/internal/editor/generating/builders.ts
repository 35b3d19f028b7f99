import type { Builder } from './AIToolsController.ts';
import { addComponent } from './add-component.ts';
import { writeText } from './write-text.ts';

/** Who shows what came, by its `aitype`. A large builder loads its code by `import()`. */
export const builders: Readonly<Record<string, Builder>> = {
  gencomp: addComponent,
  gentext: writeText,
};
