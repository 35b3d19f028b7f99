/** What the assistant can make: the class of the component, or the `aitype` of a form that is drawn. */
interface Thing {
  readonly label: string;
  readonly comp?: string;
  readonly aitype?: string;
  /** The class of what it is on a whiteboard, where it has no page of its own. */
  readonly onBoard?: string;
  /** The AI can draw pictures into it. */
  readonly hasPictures?: true;
}

export const things = {
  notes: { label: 'Notes', aitype: 'genwhiteboard' },
  flowchart: { label: 'Flowchart', aitype: 'genflow' },
  architecture: { label: 'Cloud architecture', aitype: 'gencloudarchitecture' },
  database: { label: 'Database diagram', aitype: 'gendbdiagram' },
  sequence: { label: 'Sequence diagram', aitype: 'gensequence' },
  screen: { label: 'Screen', aitype: 'genui', onBoard: 'QZ_Wireframe_ID' },
  prototype: { label: 'Prototype', comp: 'QZ_PrototypeLite_ID', hasPictures: true },
  checklist: { label: 'Checklist', comp: 'QZ_CheckList_ID' },
  kanban: { label: 'Kanban board', comp: 'QZ_Kanban_ID' },
  gantt: { label: 'Gantt chart', comp: 'QZ_GanttChart_ID' },
  timeline: { label: 'Timeline', comp: 'QZ_Timeline_ID', hasPictures: true },
  storyboard: { label: 'Storyboard', comp: 'QZ_StoryBoard_ID', hasPictures: true },
  calendar: { label: 'Calendar', comp: 'QZ_Calendar_ID' },
  swimlane: { label: 'Swimlane', comp: 'QZ_Swimlane_ID' },
  mindmap: { label: 'Mind map', comp: 'QZ_MindMap_ID' },
  tree: { label: 'Tree diagram', comp: 'QZ_TreeDiagram_ID' },
  graph: { label: 'Knowledge graph', comp: 'QZ_KnowledgeGraph_ID' },
  journey: { label: 'Customer journey', comp: 'QZ_CustomerJourney_ID' },
  table: { label: 'Table', comp: 'QZ_AdvancedDataGrid', onBoard: 'QZ_BoardTable_ID' },
  spreadsheet: { label: 'Spreadsheet', comp: 'QZ_Spreadsheet_ID' },
  simulation: { label: 'Simulation', comp: 'QZ_DataSimulator_ID' },
  barchart: { label: 'Bar chart', comp: 'QZ_VerticalBarChart' },
  piechart: { label: 'Pie chart', comp: 'QZ_PieChart2' },
  document: { label: 'Document', comp: 'QZ_Markdown2_ID', hasPictures: true },
  poll: { label: 'Poll', comp: 'QZ_Poll_ID' },
  ideas: { label: 'Ideas to vote on', comp: 'QZ_UpvoteIdeas_ID' },
  map: { label: 'Map', comp: 'QZ_Maps_ID' },
  floorplan: { label: 'Floor plan', comp: 'QZ_FloorPlan_ID' },
  moodboard: { label: 'Mood board', aitype: 'genmoodboard', hasPictures: true },
  poster: { label: 'Poster', comp: 'QZ_Design_ID' },
  video: { label: 'Video', comp: 'QZ_VideoMaker_ID', hasPictures: true },
  code: { label: 'Code', comp: 'QZ_CodeBlock_ID' },
} as const satisfies Readonly<Record<string, Thing>>;

export type ThingName = keyof typeof things;

export const thingNames = Object.keys(things) as ThingName[];

export const thingOf = (kind: ThingName): Thing => things[kind];
