import { isDeepStrictEqual } from 'node:util';
import { sequence } from '#contract/ai/diagrams.ts';
import { readDiagram } from '#contract/diagram.ts';
import { diagramOfLines, linesOfDiagram } from '../diagram-lines.ts';
import { diagramReply } from '../diagrams.ts';
import { writer } from '../writer.ts';

export default writer({
  asked: ['gensequence'],
  answers: sequence,
  reply({ title, people, messages }) {
    const isNew = (message: object, index: number) => messages.findIndex((each) => isDeepStrictEqual(each, message)) === index;
    const linkDataArray = messages.filter(isNew).map(({ isAnswer, ...message }) => ({ ...message, ...(isAnswer && { isAnswer }) }));
    // Who neither says nor hears anything takes no part.
    const taking = [...new Set(people)].filter((name) => linkDataArray.some(({ from, to }) => from === name || to === name));
    const nodeDataArray = taking.map((name) => ({ key: name, text: name }));
    return diagramReply({ title, diagramType: 'sequence', nodeDataArray, linkDataArray });
  },
  changes: {
    as: 'lines',
    read: (present) => linesOfDiagram(readDiagram(present)),
    write: (changed, present) => diagramReply(diagramOfLines(changed, readDiagram(present))),
  },
});
