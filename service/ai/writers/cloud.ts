/*
 * Turns areas, services and links into the nodes and links of a diagram. Numbers become texts
 * throughout, since groups and links have to match the keys of the nodes.
 */
import { cloud } from '#contract/ai/diagrams.ts';
import { diagramChanges, diagramReply } from '../lines/diagram-lines.ts';
import { writer } from '../writer.ts';

export default writer({
  asked: ['gencloudarchitecture'],
  answers: cloud,
  reply({ title, provider, areas, services, links }) {
    const node = ({ id, name, inside }: (typeof areas)[0]) => ({ key: String(id), text: name, ...(inside && { group: String(inside) }) });
    // Whatever is named as `inside` holds something. A service with its id in here becomes a group
    // too, as areas always are.
    const holding = new Set([...areas, ...services].map(({ inside }) => inside));
    return diagramReply({
      title,
      diagramType: provider,
      nodeDataArray: [
        ...areas.map((area) => ({ ...node(area), isGroup: true })),
        ...services.map((service) => ({ ...node(service), ...(holding.has(service.id) && { isGroup: true }) })),
      ],
      linkDataArray: links.map(({ from, to, text = '' }) => ({ from: String(from), to: String(to), text })),
    });
  },
  changes: diagramChanges(),
});
