import { timeline } from '#contract/ai/planning.ts';
import { colourPart, textPart } from '../lines/parts.ts';
import { choicePart, titlePart } from '../lines/planned-parts.ts';
import { planningWriter } from '../lines/planning-writer.ts';

export default planningWriter({
  asked: 'QZ_Timeline_ID',
  answers: timeline,
  given: ({ events, ...line }) => ({ ...line, entries: events }),
  list: 'events',
  parts: () => [titlePart, textPart('date', 'date'), textPart('labelValue', 'label'), textPart('description', 'description')],
  look: [
    choicePart('layout', 'layout', ['horizontal', 'vertical'], 'horizontal'),
    choicePart('theme', 'theme', ['light', 'dark', 'transparent'], 'light'),
    colourPart('accentColor', 'accent'),
    choicePart('shows', 'labelType', ['date', 'label'], 'date'),
  ],
});
