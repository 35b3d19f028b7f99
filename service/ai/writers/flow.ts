import { flow } from '#contract/ai/diagrams.ts';
import type { DiagramFigure, DiagramNode } from '#contract/diagram.ts';
import { diagramChanges, diagramReply } from '../lines/diagram-lines.ts';
import { colourPart, textPart, wordingOf } from '../lines/parts.ts';
import { filledIn, writer } from '../writer.ts';

type Step = { -readonly [Field in keyof DiagramNode]: DiagramNode[Field] };

/** The form of a line, as in "Is it paid? | question | colour: #e5484d". */
const words = wordingOf<Step>([
  textPart('text'),
  {
    form: /^(?:step|question|end)$/,
    say: ({ figure }) => (figure === 'step' ? '' : figure),
    hear: (step, figure) => void Object.assign(step, { figure: (figure || 'step') as DiagramFigure }),
  },
  colourPart('color'),
]);

export default writer({
  asked: ['genflow'],
  answers: flow,
  reply: ({ title, steps }) =>
    diagramReply({
      title,
      diagramType: 'flowchart',
      nodeDataArray: steps.map(({ id, text, kind, colour }) => ({
        key: String(id),
        text,
        ...filledIn({ figure: kind, color: colour }),
      })),
      linkDataArray: steps.flatMap(({ id, next }) => next.map(({ when, to }) => ({ from: String(id), to: String(to), text: when ?? '' }))),
    }),
  changes: diagramChanges(
    words,
    'Steps are drawn as boxes, those with "| question" as a rhombus, and with "| end" as a beginning or an end. "| colour: #…" fills one.',
  ),
});
