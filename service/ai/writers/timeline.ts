import { timeline } from '#contract/ai/planning.ts';
import { choicePart, colourPart, textPart, titlePart } from '../lines/planned-parts.ts';
import { planningWriter } from '../lines/planning-writer.ts';

export default planningWriter({
  asked: 'QZ_Timeline_ID',
  answers: timeline,
  given: ({ events, ...line }) => ({ ...line, entries: events }),
  list: 'events',
  parts: () => [titlePart, textPart('date'), textPart('label', 'labelValue'), textPart('description')],
  look: [
    choicePart('layout', 'layout', ['horizontal', 'vertical'], 'horizontal'),
    choicePart('theme', 'theme', ['light', 'dark', 'transparent'], 'light'),
    colourPart('accent', 'accentColor'),
    choicePart('shows', 'labelType', ['date', 'label'], 'date'),
  ],
});
