import { kanban } from '#contract/ai/planning.ts';
import { firstFontColor } from '#contract/powerups/kanban.ts';
import { colourPart } from '../lines/parts.ts';
import { dayPart, taskParts, titlePart } from '../lines/planned-parts.ts';
import { planningWriter } from '../lines/planning-writer.ts';

const colors = ['#607d8b', '#2196f3', '#4caf50', '#ff9800', '#9c27b0', '#e91e63'];

export default planningWriter({
  asked: 'QZ_Kanban_ID',
  answers: kanban,
  given: ({ columns, ...board }) => ({ ...board, entries: columns }),
  list: 'columns',
  group: {
    parts: [titlePart, colourPart('color')],
    first: (index) => ({ color: colors[index % colors.length], fontColor: firstFontColor }),
  },
  parts: (everybody) => [titlePart, dayPart('due', 'dueDate', (day) => ({ dueDate: day || null })), ...taskParts(everybody)],
  look: [
    colourPart('bgColor', 'background'),
    colourPart('fontColor', 'text'),
    colourPart('listColor', 'lists'),
    colourPart('listFontColor', 'listText'),
  ],
});
