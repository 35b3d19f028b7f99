import type { Diagram, DiagramLink, DiagramNode } from '#contract/diagram.ts';
import { isSame } from '../../model/values.ts';

/**
 * Merges a changed diagram with what people have done to the one `before` while the AI was at work. What the AI has changed itself stands.
 */
export function mergeDiagrams(before: Diagram, changed: Diagram, present: Diagram): Diagram {
  const [old, now] = [before, present].map(({ nodeDataArray }) => new Map(nodeDataArray.map((node) => [node.key, node])));
  const nodes = changed.nodeDataArray.flatMap((node): DiagramNode[] => {
    const [was, is] = [old?.get(node.key), now?.get(node.key)];
    if (was && !is) return [];
    return was && is ? [merged(was, node, is)] : [node];
  });
  nodes.push(...present.nodeDataArray.filter(({ key }) => !old?.has(key)));
  const standing = new Set(nodes.map(({ key }) => key));
  const [oldLinks, newLinks, ownLinks] = [before, changed, present].map(numbered) as [Links, Links, Links];
  const links = [...newLinks].flatMap(([id, link]): DiagramLink[] => {
    const [was, is] = [oldLinks.get(id), ownLinks.get(id)];
    if (was && !is) return [];
    return was && is ? [merged(was, link, is)] : [link];
  });
  links.push(...[...ownLinks].flatMap(([id, link]) => (oldLinks.has(id) || newLinks.has(id) ? [] : link)));
  return {
    ...merged(before, changed, present),
    nodeDataArray: nodes,
    linkDataArray: links.filter(({ from, to }) => standing.has(from) && standing.has(to)),
  };
}

type Links = ReadonlyMap<string, DiagramLink>;

/** The links by what they join; several may join the same two. */
function numbered({ linkDataArray }: Diagram): Links {
  const links = new Map<string, DiagramLink>();
  for (const link of linkDataArray) {
    let number = 1;
    const id = () => JSON.stringify([link.from, link.to, number]);
    while (links.has(id())) number++;
    links.set(id(), link);
  }
  return links;
}

/** Each field as the AI has changed it, else as it is now. */
function merged<Fields extends object>(was: Fields, changed: Fields, is: Fields): Fields {
  const names = new Set([...Object.keys(changed), ...Object.keys(is)]) as Set<keyof Fields>;
  const choose = (name: keyof Fields) => (isSame(was[name], changed[name]) ? is[name] : changed[name]);
  return Object.fromEntries([...names].map((name) => [name, choose(name)]).filter(([, value]) => value !== undefined)) as Fields;
}
