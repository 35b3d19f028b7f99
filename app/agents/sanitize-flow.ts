import { cloudPacks } from '#contract/diagram.ts';

type Fields = Record<string, unknown>;

/** Tidies the nodes and links of a diagram in place, as far as they can be read. Other arguments stay as they are. */
export function sanitizeFlowData<Given>(args: Given): Given {
  const given = Object(args) as Fields;
  const { nodeDataArray: nodes, linkDataArray: links, diagramType } = given;
  if (!Array.isArray(nodes) || !Array.isArray(links)) return args;
  try {
    const keys = new Set<string>();
    for (const node of nodes as Fields[]) {
      if (isNamed(node.key)) keys.add(String(node.key));
      if (typeof node.loc === 'string') node.loc = [0, 1].map((index) => rounded((node.loc as string).split(' ')[index]) || 0).join(' ');
      if (isPresent(node.width)) node.width = rounded(node.width) || 140;
      if (isPresent(node.height)) node.height = rounded(node.height) || 60;
    }
    given.linkDataArray = (links as (Fields | null)[]).filter((link) => link && keys.has(String(link.from)) && keys.has(String(link.to)));
    if (Object.hasOwn(cloudPacks, String(diagramType).toLowerCase())) sanitizeCloudArchData(given);
  } catch (error) {
    console.warn('[MCP] This diagram is tidied only in part:', error);
  }
  return args;
}

/** No empty sections, no connector twice, and none from a thing to itself or to what it lies in: as our own diagrams of clouds are. */
export function sanitizeCloudArchData<Given extends Fields>(args: Given): Given {
  const { nodeDataArray, linkDataArray } = args as unknown as Record<string, Fields[]>;
  if (!nodeDataArray || !linkDataArray) return args;
  const holders = new Map(nodeDataArray.map(({ key, group }) => [String(key), isNamed(group) ? String(group) : undefined]));
  const around = (key: string) => {
    const found = new Set<string>();
    for (let next = holders.get(key); next !== undefined && !found.has(next); next = holders.get(next)) found.add(next);
    return found;
  };
  const used = new Set(nodeDataArray.flatMap(({ key, isGroup }) => (isGroup === true ? [] : [...around(String(key))])));
  const nodes = nodeDataArray.filter(({ key, isGroup }) => isGroup !== true || used.has(String(key)));
  const known = new Set(nodes.map(({ key }) => String(key)));
  const seen = new Set<string>();
  const links = linkDataArray.filter(({ from, to, text }) => {
    const [start, end] = [String(from), String(to)];
    const isNew = seen.size < seen.add(JSON.stringify([start, end, text])).size;
    return isNew && start !== end && known.has(start) && known.has(end) && !around(start).has(end) && !around(end).has(start);
  });
  return Object.assign(args, { nodeDataArray: nodes, linkDataArray: links });
}

/** Agents like to number from 0. */
const isNamed = (key: unknown) => key !== undefined && key !== null && key !== '';
const isPresent = (size: unknown) => isNamed(size) && size !== 0;

/** What follows the number at the start is left out. Halves go up. */
const rounded = (value: unknown) => Math.round(Number.parseFloat(String(value)));
