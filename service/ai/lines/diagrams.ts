/*
 * Tells a diagram as numbered lines and makes the reply from the changed ones; `read` and `write`
 * each parse `present`, and a line's `of` only fits if both see the same diagram.
 */
import { type Diagram, readDiagram } from '#contract/diagram.ts';
import type { Changing } from '../writer.ts';
import { aboutDiagrams, diagramOfLines, linesOfDiagram } from './diagram-lines.ts';

/** What a window reads. */
export const diagramReply = (diagram: Diagram): Record<string, unknown> => ({ generateddiagram: JSON.stringify(diagram) });

export const diagramChanges = {
  as: 'lines',
  read: (present) => linesOfDiagram(readDiagram(present)),
  hint: () => aboutDiagrams,
  write: (changed, present) => diagramReply(diagramOfLines(changed, readDiagram(present))),
} as const satisfies Changing<unknown>;
