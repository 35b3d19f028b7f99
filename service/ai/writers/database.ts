import { database } from '#contract/ai/diagrams.ts';
import { readDiagram } from '#contract/diagram.ts';
import { diagramReply } from '../lines/diagram-lines.ts';
import { linesOfTables, tablesOfLines } from '../lines/table-lines.ts';
import { writer } from '../writer.ts';

export default writer({
  asked: ['gendbdiagram'],
  answers: database,
  reply({ title, tables }) {
    const nodeDataArray = tables.map(({ name, columns }) => ({
      key: name,
      text: name,
      columns: columns.map(({ name, type }) => ({ name, type })),
    }));
    const linkDataArray = tables.flatMap(({ name: from, columns }) =>
      columns.flatMap(({ name, refersTo }) => (refersTo ? [{ from, to: refersTo, text: name }] : [])),
    );
    return diagramReply({ title, diagramType: 'database', nodeDataArray, linkDataArray });
  },
  changes: {
    as: 'lines',
    read: (present) => linesOfTables(readDiagram(present)),
    write: (changed, present) => diagramReply(tablesOfLines(changed, readDiagram(present))),
  },
});
