import { sequence } from '#contract/ai/diagrams.ts';
import { diagramChanges, diagramReply } from '../lines/diagram-lines.ts';
import { writer } from '../writer.ts';

export default writer({
  asked: ['gensequence'],
  answers: sequence,
  reply: ({ title, people, messages }) =>
    diagramReply({
      title,
      diagramType: 'sequence',
      nodeDataArray: people.map(({ id, name }) => ({ key: String(id), text: name })),
      linkDataArray: messages.map(({ from, to, text, isAnswer }) => ({
        from: String(from),
        to: String(to),
        text,
        ...(isAnswer && { isAnswer }),
      })),
    }),
  changes: diagramChanges(),
});
