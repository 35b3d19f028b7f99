import { type ThingName, thingNames, thingOf } from '#contract/ai/things.ts';
import type { OutputType, SkillCategory } from '#contract/skills.ts';
import { findKind, kinds } from '../../ai/kinds.ts';

type Described = readonly [key: string, label: string, category: SkillCategory, brandUse?: OutputType['brandUse']];

/** What skills call that which a kind writes. Agents on the user's machine have tools of the same names. */
const described: Readonly<Record<string, Described>> = {
  flow: ['flowchart', 'Flowchart', 'diagrams'],
  mindmap: ['mindmap', 'Mind map', 'diagrams'],
  graph: ['knowledge_graph', 'Knowledge graph', 'diagrams'],
  tree: ['tree', 'Tree diagram', 'diagrams'],
  swimlane: ['swimlane', 'Swimlane', 'diagrams'],
  sequence: ['sequence_diagram', 'Sequence diagram', 'diagrams'],
  database: ['database_diagram', 'Database diagram', 'diagrams'],
  cloud: ['cloud_architecture', 'Cloud architecture', 'diagrams'],
  journey: ['customer_journey', 'Customer journey', 'diagrams'],
  kanban: ['kanban', 'Kanban board', 'planning', ['colours']],
  gantt: ['gantt', 'Gantt chart', 'planning', ['colours']],
  timeline: ['timeline', 'Timeline', 'planning'],
  storyboard: ['storyboard', 'Storyboard', 'planning'],
  calendar: ['calendar', 'Calendar', 'planning'],
  checklist: ['checklist', 'Checklist', 'planning'],
  board: ['notes', 'Notes', 'workshops'],
  ideas: ['ideas', 'Ideas to vote on', 'workshops'],
  poll: ['poll', 'Poll', 'workshops'],
  wheel: ['wheel', 'Wheel', 'workshops'],
  mood: ['mood_board', 'Mood board', 'workshops', ['colours', 'fonts', 'logo']],
  screen: ['wireframe', 'Wireframe', 'screens', ['colours', 'fonts']],
  wireframe: ['wireframe', 'Wireframe', 'screens', ['colours', 'fonts']],
  design: ['design_frame', 'Design', 'screens', ['colours', 'fonts', 'logo']],
  video: ['video', 'Video', 'screens', ['colours', 'fonts', 'logo']],
  artifact: ['artifact', 'Artifact', 'screens', ['colours', 'fonts']],
  markdown: ['document', 'Document', 'writing', ['logo']],
  text: ['text', 'Text', 'writing'],
  code: ['code', 'Code', 'writing'],
  table: ['table', 'Table', 'data'],
  boardtable: ['table', 'Table', 'data'],
  spreadsheet: ['spreadsheet', 'Spreadsheet', 'data'],
  chart: ['chart', 'Chart', 'data', ['colours']],
  points: ['chart', 'Chart', 'data', ['colours']],
  map: ['map', 'Map', 'data'],
  regions: ['region_map', 'Region map', 'data'],
  strategy: ['strategy_map', 'Strategy map', 'data'],
};

/** Frames and sections have their content from the kind of what is drawn in them. */
const frames: Readonly<Record<string, readonly string[]>> = {
  board: ['QZ_WhiteboardFrame_ID'],
  mood: ['QZ_MoodFrame_ID'],
  design: ['QZ_DesignFrame_ID'],
  screen: ['QZ_WireframeLite_ID'],
  ...Object.fromEntries(['flow', 'sequence', 'database', 'cloud'].map((kind) => [kind, ['QZ_DiagramFrame']])),
};

/** What content of this kind takes of a brand kit. */
export const brandPartsOf = (kind: string): OutputType['brandUse'] => (kind === 'image' ? ['colours'] : (described[kind]?.[3] ?? []));

/** Whether the model itself names colours for it. */
export const saysColors = (kind: string): boolean => ['design', 'mood', 'image', 'artifact'].includes(kind);

const isComponent = (asked: string) => asked.startsWith('QZ_');

/** "QZ_StrategyMap_ID" is a strategy map. */
const nameOf = (comp: string) => {
  const words = comp.replaceAll(/^QZ_|_ID$|\d/g, '').replaceAll(/(?<=[a-z])(?=[A-Z])/g, ' ');
  return words.charAt(0) + words.slice(1).toLowerCase();
};

/** What skills can make, by key: all that the AI writes into components, also what nobody has described yet. */
export function outputTypes(): Record<string, OutputType> {
  const types: Record<string, OutputType> = {
    image: { label: 'Image', comp: 'QZ_ImageComp', comps: ['QZ_ImageComp'], category: 'screens', brandUse: brandPartsOf('image') },
  };
  for (const [name, { asked }] of kinds) {
    const comps = [...asked.filter(isComponent), ...(frames[name] ?? [])];
    const [comp] = comps;
    const found: Described | undefined = described[name] ?? (comp ? [name, nameOf(comp), 'general'] : undefined);
    if (!found) continue;
    const [key, label, category, brandUse = []] = found;
    // Several kinds may write the same thing.
    const known = types[key];
    types[key] = { label, category, brandUse, ...(comp && { comp }), ...known, comps: [...(known?.comps ?? []), ...comps] };
  }
  return types;
}

/** What the assistant makes for a skill of this output type. Nothing for one that leaves it open. */
export function thingFor(key: string): ThingName | undefined {
  const askedFor = (name: ThingName) => thingOf(name).comp ?? thingOf(name).aitype ?? '';
  return thingNames.find((name) => described[findKind(askedFor(name)) ?? '']?.[0] === key);
}

/** What is asked of the AI for an output type on a board: a class of components, or an `aitype`. Nothing for one that is unknown. */
export function askedFor(key: string): string | undefined {
  if (key === 'image') return 'QZ_ImageComp';
  const thing = thingFor(key);
  if (thing) return askedForThing(thing);
  const kind = [...kinds].find(([name]) => (described[name]?.[0] ?? name) === key && outputTypes()[key]);
  return kind?.[1].asked[0];
}

export function askedForThing(name: ThingName): string | undefined {
  const { onBoard, comp, aitype } = thingOf(name);
  return onBoard ?? comp ?? aitype;
}
