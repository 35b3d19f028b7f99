/*
 * Turns a described cloud architecture into a diagram of nodes and links, and a present diagram
 * back into such a description. In the description everything points to its area or service by
 * name, while the diagram uses keys; `reply` makes the keys from the names and `read` looks the
 * names up again.
 */
import { type CloudAnswer, cloud, providers } from '../../../contract/ai/diagrams.ts';
import { type DiagramNode, readDiagram } from '../../../contract/diagram.ts';
import { diagramReply } from '../diagrams.ts';
import { kind } from '../kind.ts';

/** A small model may say the same again and again. */
const distinct = <Item extends { readonly name: string }>(items: readonly Item[]) =>
  items.filter(({ name }, index) => items.findIndex((item) => item.name === name) === index);

export default kind({
  asked: ['gencloudarchitecture'],
  answers: cloud,
  reply({ title, provider, areas: allAreas, services: allServices }, { present }) {
    const services = distinct(allServices);
    // An empty area says nothing.
    const used = new Set(services.map(({ inside }) => inside));
    // A pass may mark an area whose own turn is already over, so there are as many passes as
    // areas. With Region, Network in Region and Subnet in Network, and a service in Subnet, the
    // first pass marks Network and the second marks Region.
    for (const _ of allAreas) for (const { name, inside } of allAreas) if (used.has(name)) used.add(inside);
    const areas = distinct(allAreas).filter(({ name }) => used.has(name));
    // The prefix keeps an area and a service of the same name apart. An area that is not drawn
    // gives no group, so the node stands on its own.
    const areaKey = (name: string | null) => (areas.some((area) => area.name === name) ? { group: `area ${name}` } : {});
    const known = new Set(services.map(({ name }) => name));
    const nodeDataArray: DiagramNode[] = [
      ...areas.map(({ name, inside }) => ({ key: `area ${name}`, text: name, isGroup: true, ...areaKey(inside) })),
      ...services.map(({ name, inside }) => ({ key: name, text: name, ...areaKey(inside) })),
    ];
    const linkDataArray = services.flatMap(({ name, sendsTo }) =>
      sendsTo.filter(({ service }) => known.has(service)).map(({ service, what }) => ({ from: name, to: service, text: what ?? '' })),
    );
    return diagramReply({ title, diagramType: provider, nodeDataArray, linkDataArray }, present);
  },
  changes: {
    as: 'whole',
    read(present): CloudAnswer {
      const { title, diagramType, nodeDataArray: nodes, linkDataArray: links } = readDiagram(present);
      const nameOf = (key: string | undefined) => nodes.find((node) => node.key === key)?.text ?? null;
      return {
        title: title || 'Diagram',
        provider: providers.find((provider) => provider === diagramType) ?? 'cloud',
        areas: nodes.filter(({ isGroup }) => isGroup).map(({ text, group }) => ({ name: text, inside: nameOf(group) })),
        services: nodes
          .filter(({ isGroup }) => !isGroup)
          .map(({ key, text, group }) => ({
            ...{ name: text, inside: nameOf(group) },
            sendsTo: links.filter(({ from }) => from === key).map(({ to, text }) => ({ service: nameOf(to) ?? '', what: text || null })),
          })),
      };
    },
    // What pointed to a removed name may stay as it is: `reply` leaves out links and groups whose
    // target is not there.
    without: ({ areas, services, ...answer }, names) => ({
      ...answer,
      areas: areas.filter(({ name }) => !names.has(name)),
      services: services.filter(({ name }) => !names.has(name)),
    }),
  },
});
