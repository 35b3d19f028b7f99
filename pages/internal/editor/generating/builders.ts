import type { ComponentBuilder } from './AIToolsController.ts';
import { addComponent } from './add-component.ts';
import { showArtifact } from './show-artifact.ts';
import { showPrototype } from './show-prototype.ts';
import { writeText } from './write-text.ts';

/** The layout engine and the looks of diagrams load with the first one. */
const diagram: ComponentBuilder = async (...given) => (await import('./diagrams/draw-diagram.ts')).drawDiagram(...given);

const screen: ComponentBuilder = async (...given) => (await import('./screens/draw-screen.ts')).drawScreen(...given);
const wireframe: ComponentBuilder = async (...given) => (await import('./screens/draw-screen.ts')).drawWireframe(...given);
const layout: ComponentBuilder = async (...given) => (await import('./draw-layout.ts')).drawLayout(...given);

const selection: ComponentBuilder = async (...given) => (await import('./change-selection.ts')).changeSelection(...given);

/** The builders of what the AI has made, by its `aitype`. A large one loads its code by `import()`. */
export const builders: Readonly<Record<string, ComponentBuilder>> = {
  gencomp: addComponent,
  genartifact: showArtifact,
  genprototypelite: showPrototype,
  genflow: diagram,
  gencloudarchitecture: diagram,
  gendbdiagram: diagram,
  gensequence: diagram,
  genui: screen,
  importfromextension: screen,
  genwireframelite: wireframe,
  genselection: selection,
  genwhiteboard: layout,
  gendesigner2: layout,
  genmoodboard: layout,
  gentext: writeText,
};
