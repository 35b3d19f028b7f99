import type { OutputType, SkillCategory } from '../skills.ts';
import type { AnswerField } from './answers.ts';

/** One thing that the AI can make. */
interface Thing {
  readonly label: string;
  /** What a model reads of it, where users call it other things too. */
  readonly means?: string;
  /** Other names by which users ask for it. */
  readonly called?: readonly string[];
  /** One of `pages/internal/common/icons.json`. */
  readonly icon: string;
  readonly category: SkillCategory;
  /** The class of the component that it becomes; without one it is drawn of several. */
  readonly comp?: string;
  /** What is asked for where it has no component of its own. */
  readonly aitype?: string;
  /** The class of what it is on a whiteboard, where it has no page of its own. */
  readonly onBoard?: string;
  /** Other classes that hold the same. */
  readonly also?: readonly string[];
  /** What it is called where something is converted into it, if that is no component: the class of its frame, or a name. */
  readonly form?: string;
  /** The class of the frame that it is drawn into, and what is asked for then. */
  readonly frame?: { readonly comp: string; readonly aitype: string };
  /** The field of the answer that has its content, where that is one. A new thing takes `generatedtext`. */
  readonly field?: AnswerField;
  /** What skills and agents call it, if that is something else. Skills are stored with it. */
  readonly output?: string;
  /** What it takes of a brand kit. */
  readonly brandUse?: OutputType['brandUse'];
  /** The AI can draw pictures into it. */
  readonly hasPictures?: true;
  /** Making it takes a server of its own, so it is made on request only and never planned. */
  readonly needsServer?: true;
  /** Veka is not asked for it: she says a text herself, makes a video of scenes, and offers to build an application. */
  readonly isAside?: true;
}

/**
 * All that the AI can make. What Veka, plans, skills, automations and agents offer follows from these records, so a new thing is one of
 * them and its writer of the service. Models choose among the names.
 */
export const things = {
  notes: {
    label: 'Notes',
    called: ['whiteboard'],
    means: 'whiteboard, retrospective, sticky notes',
    icon: 'note',
    category: 'workshops',
    aitype: 'genwhiteboard',
    field: 'generatedui',
    form: 'Brainstorm',
    frame: { comp: 'QZ_WhiteboardFrame_ID', aitype: 'genwhiteboard' },
  },
  document: {
    label: 'Document',
    called: ['proposal', 'guide', 'report', 'template'],
    icon: 'file-text',
    category: 'writing',
    comp: 'QZ_Markdown2_ID',
    field: 'generatedDoc',
    brandUse: ['logo'],
    hasPictures: true,
    also: ['QZ_Document_ID'],
  },
  kanban: {
    label: 'Kanban board',
    called: ['kanban'],
    icon: 'layout-kanban',
    category: 'planning',
    comp: 'QZ_Kanban_ID',
    field: 'generatedtext',
    brandUse: ['colours'],
  },
  checklist: {
    label: 'Checklist',
    called: ['to-do list', 'todo list'],
    icon: 'square-check',
    category: 'planning',
    comp: 'QZ_CheckList_ID',
    field: 'generatedtodo',
  },
  table: {
    label: 'Table',
    icon: 'table',
    category: 'data',
    comp: 'QZ_AdvancedDataGrid',
    onBoard: 'QZ_BoardTable_ID',
    field: 'generatedtable',
  },
  mindmap: {
    label: 'Mind map',
    called: ['mindmap'],
    icon: 'hierarchy',
    category: 'diagrams',
    comp: 'QZ_MindMap_ID',
    field: 'generatedmindmap',
  },
  tree: {
    label: 'Tree diagram',
    called: ['organisation chart', 'organization chart', 'org chart', 'site map', 'sitemap'],
    means: 'organisation chart, site map, tree',
    icon: 'sitemap',
    category: 'diagrams',
    comp: 'QZ_TreeDiagram_ID',
    field: 'generatedtree',
  },
  graph: {
    label: 'Knowledge graph',
    icon: 'share',
    category: 'diagrams',
    comp: 'QZ_KnowledgeGraph_ID',
    field: 'generatedgraph',
    output: 'knowledge_graph',
  },
  timeline: {
    label: 'Timeline',
    icon: 'history',
    category: 'planning',
    comp: 'QZ_Timeline_ID',
    field: 'generatedtext',
    hasPictures: true,
  },
  storyboard: {
    label: 'Storyboard',
    icon: 'presentation',
    category: 'planning',
    comp: 'QZ_StoryBoard_ID',
    field: 'generatedtext',
    hasPictures: true,
  },
  gantt: {
    label: 'Gantt chart',
    called: ['gantt'],
    icon: 'align-left',
    category: 'planning',
    comp: 'QZ_GanttChart_ID',
    field: 'generatedtext',
    brandUse: ['colours'],
  },
  calendar: { label: 'Calendar', icon: 'calendar', category: 'planning', comp: 'QZ_Calendar_ID', field: 'generatedtext' },
  swimlane: {
    label: 'Swimlane',
    called: ['swimlane diagram'],
    icon: 'layout-rows',
    category: 'diagrams',
    comp: 'QZ_Swimlane_ID',
    field: 'generatedtext',
  },
  journey: {
    label: 'Customer journey',
    called: ['journey map'],
    icon: 'route',
    category: 'diagrams',
    comp: 'QZ_CustomerJourney_ID',
    field: 'generatedtext',
    output: 'customer_journey',
  },
  flowchart: {
    label: 'Flowchart',
    called: ['flow chart', 'diagram', 'circuit', 'p&id', 'food web'],
    means: 'flowchart, any other diagram',
    icon: 'route',
    category: 'diagrams',
    aitype: 'genflow',
    field: 'generateddiagram',
    form: 'Flowchart / Diagram',
    frame: { comp: 'QZ_DiagramFrame', aitype: 'genflow' },
  },
  sequence: {
    label: 'Sequence diagram',
    icon: 'arrows-exchange',
    category: 'diagrams',
    aitype: 'gensequence',
    field: 'generateddiagram',
    output: 'sequence_diagram',
    form: 'Sequence Diagram',
    frame: { comp: 'QZ_DiagramFrame', aitype: 'gensequence' },
  },
  database: {
    label: 'Database diagram',
    called: ['er diagram'],
    means: 'tables of a database, ER diagram',
    icon: 'database',
    category: 'diagrams',
    aitype: 'gendbdiagram',
    field: 'generateddiagram',
    output: 'database_diagram',
    form: 'Database Diagram',
    frame: { comp: 'QZ_DiagramFrame', aitype: 'gendbdiagram' },
  },
  architecture: {
    label: 'Cloud architecture',
    called: ['architecture', 'cloud diagram', 'kubernetes diagram'],
    icon: 'cloud',
    category: 'diagrams',
    aitype: 'gencloudarchitecture',
    field: 'generateddiagram',
    output: 'cloud_architecture',
    form: 'Cloud Architecture',
    frame: { comp: 'QZ_DiagramFrame', aitype: 'gencloudarchitecture' },
  },
  barchart: {
    label: 'Bar chart',
    called: ['chart'],
    means: 'bar chart, any chart of numbers',
    icon: 'chart-bar',
    category: 'data',
    comp: 'QZ_VerticalBarChart',
    field: 'generatedcharts',
    output: 'chart',
    brandUse: ['colours'],
    also: ['QZ_HorizontalBarChart', 'QZ_RadarChart', 'QZ_SketchVerticalBarChart', 'QZ_SketchHorizontalBarChart', 'QZ_SketchRadarChart'],
  },
  linechart: {
    label: 'Line chart',
    called: ['line graph'],
    icon: 'trending-up',
    category: 'data',
    comp: 'QZ_HorizontalLineChart',
    field: 'generatedcharts',
    output: 'chart',
    brandUse: ['colours'],
    also: ['QZ_VerticalLineChart', 'QZ_AreaChart', 'QZ_SketchHorizontalLineChart', 'QZ_SketchAreaChart'],
  },
  piechart: {
    label: 'Pie chart',
    icon: 'chart-pie',
    category: 'data',
    comp: 'QZ_PieChart2',
    field: 'generatedcharts',
    output: 'chart',
    brandUse: ['colours'],
    also: ['QZ_SketchPieChart2'],
  },
  scatterchart: {
    label: 'Scatter chart',
    icon: 'chart-bar',
    category: 'data',
    comp: 'QZ_ScatterChart',
    field: 'generatedcharts',
    output: 'chart',
    brandUse: ['colours'],
    also: ['QZ_BubbleChart', 'QZ_SketchScatterChart', 'QZ_SketchBubbleChart'],
  },
  spreadsheet: { label: 'Spreadsheet', icon: 'table-row', category: 'data', comp: 'QZ_Spreadsheet_ID', field: 'generatedtext' },
  poll: { label: 'Poll', called: ['survey'], icon: 'chart-bar', category: 'workshops', comp: 'QZ_Poll_ID', field: 'generatedpoll' },
  ideas: { label: 'Ideas to vote on', icon: 'bulb', category: 'workshops', comp: 'QZ_UpvoteIdeas_ID', field: 'generatedideas' },
  wheel: { label: 'Spinning wheel', icon: 'rotate-clockwise', category: 'workshops', comp: 'QZ_SpinningWheel_ID', field: 'generatedwheel' },
  map: { label: 'Map', means: 'markers at places', icon: 'map-pin', category: 'data', comp: 'QZ_Maps_ID', field: 'generatedmaps' },
  regionmap: {
    label: 'Map of regions',
    means: 'map of countries, states or regions coloured by value',
    icon: 'world',
    category: 'data',
    comp: 'QZ_MapRegions_ID',
    field: 'generatedmapregions',
    output: 'region_map',
  },
  strategymap: {
    label: 'Strategy map',
    icon: 'flag',
    category: 'data',
    comp: 'QZ_StrategyMap_ID',
    field: 'generatedstrategymap',
    output: 'strategy_map',
  },
  floorplan: {
    label: 'Floor plan',
    called: ['blueprint'],
    icon: 'ruler-2',
    category: 'planning',
    comp: 'QZ_FloorPlan_ID',
    field: 'generatedfloorplan',
  },
  simulation: { label: 'Simulation', icon: 'trending-up', category: 'data', comp: 'QZ_DataSimulator_ID', field: 'generatedsimulation' },
  screen: {
    label: 'Wireframe',
    called: ['screen', 'landing page'],
    icon: 'layout',
    category: 'screens',
    aitype: 'genui',
    onBoard: 'QZ_Wireframe_ID',
    output: 'wireframe',
    brandUse: ['colours', 'fonts'],
    form: 'QZ_WireframeLite_ID',
    frame: { comp: 'QZ_WireframeLite_ID', aitype: 'genwireframelite' },
  },
  prototype: {
    label: 'Prototype',
    icon: 'device-mobile',
    category: 'screens',
    comp: 'QZ_PrototypeLite_ID',
    brandUse: ['colours', 'fonts'],
    hasPictures: true,
  },
  poster: {
    label: 'Design',
    called: ['poster', 'flyer', 'slide', 'banner', 'business card', 'square post', 'menu'],
    means: 'design, poster, slide, card, flyer',
    icon: 'palette',
    category: 'screens',
    comp: 'QZ_Design_ID',
    field: 'generateddesign',
    output: 'design_frame',
    brandUse: ['colours', 'fonts', 'logo'],
    hasPictures: true,
    frame: { comp: 'QZ_DesignFrame_ID', aitype: 'gendesigner2' },
  },
  video: {
    label: 'Video',
    called: ['film'],
    icon: 'movie',
    category: 'screens',
    comp: 'QZ_VideoMaker_ID',
    field: 'generateddesign',
    brandUse: ['colours', 'fonts', 'logo'],
    hasPictures: true,
  },
  moodboard: {
    label: 'Mood board',
    called: ['moodboard'],
    icon: 'library-photo',
    category: 'workshops',
    aitype: 'genmoodboard',
    field: 'generatedui',
    output: 'mood_board',
    brandUse: ['colours', 'fonts', 'logo'],
    hasPictures: true,
    form: 'Moodboard',
    frame: { comp: 'QZ_MoodFrame_ID', aitype: 'genmoodboard' },
  },
  code: { label: 'Code', called: ['sql'], icon: 'code', category: 'writing', comp: 'QZ_CodeBlock_ID', field: 'generatedDoc' },
  image: {
    label: 'Image',
    called: ['picture', 'photo', 'drawing'],
    icon: 'photo',
    category: 'screens',
    comp: 'QZ_ImageComp',
    field: 'imageID',
    brandUse: ['colours'],
    needsServer: true,
  },
  model3d: {
    label: '3D model',
    icon: 'cube',
    category: 'screens',
    comp: 'QZ_3DModelViewer_ID',
    field: 'generated3dmodelid',
    output: '3d_model',
    needsServer: true,
  },
  sound: {
    label: 'Sound',
    icon: 'volume',
    category: 'screens',
    comp: 'QZ_AudioPlayer_ID',
    field: 'generatedaudioid',
    needsServer: true,
  },
  clip: {
    label: 'Filmed clip',
    icon: 'video',
    category: 'screens',
    comp: 'QZ_VideoPlayer_ID',
    field: 'generatedvideoid',
    needsServer: true,
    isAside: true,
  },
  text: { label: 'Text', icon: 'letter-t', category: 'writing', aitype: 'gentext', field: 'generatedtext', isAside: true },
  artifact: {
    label: 'Artifact',
    icon: 'components',
    category: 'screens',
    comp: 'QZ_Artifact_ID',
    brandUse: ['colours', 'fonts'],
    isAside: true,
  },
} as const satisfies Readonly<Record<string, Thing>>;

/** The name of anything that the AI makes. */
export type MadeName = keyof typeof things;

/** The name of what comes onto the page when Veka is asked. */
export type ThingName = Exclude<MadeName, 'text' | 'artifact'>;

export const thingOf = (kind: MadeName): Thing => things[kind];

type ClassIn<T> =
  | (T extends { readonly comp: infer Comp } ? Comp : never)
  | (T extends { readonly onBoard: infer Comp } ? Comp : never)
  | (T extends { readonly also: readonly (infer Comp)[] } ? Comp : never)
  | (T extends { readonly frame: { readonly comp: infer Comp } } ? Comp : never);

/** The class of a component that holds one of these things. */
export type ClassOf<Name extends MadeName = MadeName> = { [Each in Name]: ClassIn<(typeof things)[Each]> }[Name];

/** The classes of all components that hold it. The first is that of a new one. */
export function classesOf<Name extends MadeName>(name: Name): readonly ClassOf<Name>[] {
  const { comp, onBoard, also = [], frame } = thingOf(name);
  return [comp, onBoard, ...also, frame?.comp].filter((each) => each !== undefined) as ClassOf<Name>[];
}

/** The field of an answer that has the content of such a component. */
export const answerFieldOf = (comp: string): AnswerField | undefined =>
  Object.values<Thing>(things).find((thing) => thing.comp === comp || thing.onBoard === comp || thing.also?.includes(comp))?.field;

export const madeNames = Object.keys(things) as MadeName[];

/** The names of the things that a user can ask Veka for in words. */
export const thingNames = madeNames.filter((name): name is ThingName => !thingOf(name).isAside);

/** What may stand in a plan, of which nobody has asked for each. */
export const plannedNames = thingNames.filter((name) => !thingOf(name).needsServer);

export type ServedName = { [Name in MadeName]: (typeof things)[Name] extends { readonly needsServer: true } ? Name : never }[MadeName];

/** What is drawn of several components: the `aitype` that asks for it, by the name under which it is offered. */
export const drawnForms: ReadonlyMap<string, string> = new Map(
  Object.values<Thing>(things).flatMap(({ form, frame }) => (form && frame ? [[form, frame.aitype]] : [])),
);

/** What takes a server of its own, which the user's own agent leaves to the service. */
export const servedNames = madeNames.filter((name): name is ServedName => thingOf(name).needsServer === true);

export const outputOf = (name: MadeName): string => thingOf(name).output ?? name;

/** What a skill of this output type makes. Nothing for one that leaves it open. */
export const madeFor = (output: string): MadeName | undefined => madeNames.find((name) => outputOf(name) === output);
