/*
 * Turns described tables into a diagram and a present diagram back into tables. A reference
 * belongs to a column in the description, but is a link between two nodes in the diagram.
 */
import { type DatabaseAnswer, database } from '../../../contract/ai/diagrams.ts';
import { readDiagram } from '../../../contract/diagram.ts';
import { diagramReply } from '../diagrams.ts';
import { kind } from '../kind.ts';

export default kind({
  asked: ['gendbdiagram'],
  answers: database,
  reply({ title, tables }, { present }) {
    const known = new Set(tables.map(({ name }) => name));
    const nodeDataArray = tables.map(({ name, columns }) => ({
      key: name,
      text: name,
      columns: columns.map(({ name, type }) => ({ name, type })),
    }));
    // The link carries the name of its column, and `read` finds the reference by just that:
    // `customer_id` in `orders`, referring to `customers`, becomes a link from `orders` to
    // `customers` with the text `customer_id`. A reference to a table that is not in the answer
    // gives no link.
    const linkDataArray = tables.flatMap(({ name: from, columns }) =>
      columns.flatMap(({ name, refersTo }) => (refersTo && known.has(refersTo) ? [{ from, to: refersTo, text: name }] : [])),
    );
    return diagramReply({ title, diagramType: 'database', nodeDataArray, linkDataArray }, present);
  },
  changes: {
    as: 'whole',
    read(present): DatabaseAnswer {
      const { title, nodeDataArray: nodes, linkDataArray: links } = readDiagram(present);
      const nameOf = (key: string | undefined) => nodes.find((node) => node.key === key)?.text ?? null;
      return {
        title: title || 'Database',
        tables: nodes.map(({ key, text: name, columns = [] }) => ({
          name,
          columns: columns.map((column) => ({
            ...column,
            refersTo: nameOf(links.find(({ from, text }) => from === key && text === column.name)?.to),
          })),
        })),
      };
    },
    without: ({ tables, ...answer }, names) => ({ ...answer, tables: tables.filter(({ name }) => !names.has(name)) }),
  },
});
