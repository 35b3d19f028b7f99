import { cloud } from '#contract/ai/diagrams.ts';
import { type DiagramNode, readDiagram } from '#contract/diagram.ts';
import { diagramOfLines, linesOfDiagram } from '../diagram-lines.ts';
import { diagramReply } from '../diagrams.ts';
import { writer } from '../writer.ts';

/** A small model may say the same again and again. */
const distinct = <Item extends { readonly name: string }>(items: readonly Item[]) =>
  items.filter(({ name }, index) => items.findIndex((item) => item.name === name) === index);

export default writer({
  asked: ['gencloudarchitecture'],
  answers: cloud,
  reply({ title, provider, areas: allAreas, services: allServices }) {
    const services = distinct(allServices);
    // An empty area says nothing.
    const used = new Set(services.map(({ inside }) => inside));
    for (const _ of allAreas) for (const { name, inside } of allAreas) if (used.has(name)) used.add(inside);
    const areas = distinct(allAreas).filter(({ name }) => used.has(name));
    const areaKey = (name: string | null) => (areas.some((area) => area.name === name) ? { group: `area ${name}` } : {});
    const known = new Set(services.map(({ name }) => name));
    const nodeDataArray: DiagramNode[] = [
      ...areas.map(({ name, inside }) => ({ key: `area ${name}`, text: name, isGroup: true, ...areaKey(inside) })),
      ...services.map(({ name, inside }) => ({ key: name, text: name, ...areaKey(inside) })),
    ];
    const linkDataArray = services.flatMap(({ name, sendsTo }) =>
      sendsTo.filter(({ service }) => known.has(service)).map(({ service, what }) => ({ from: name, to: service, text: what ?? '' })),
    );
    return diagramReply({ title, diagramType: provider, nodeDataArray, linkDataArray });
  },
  changes: {
    as: 'lines',
    read: (present) => linesOfDiagram(readDiagram(present)),
    write: (changed, present) => diagramReply(diagramOfLines(changed, readDiagram(present))),
  },
});
