/*
 * Builds the catalogue of content that users can pick from, once, when the module loads. The
 * hand-written list gives the order, the wording of the prompts and the special uses of a thing.
 * Whatever `thingNames` holds beyond that is then appended to a fitting category, so a new thing
 * appears without an entry here. The small builder functions fill in names, icons and prompts, and
 * stand above the list because it calls them while it is being evaluated.
 */
import type { IconName } from '#common/icons.ts';
import { type MadeName, outputOf, thingNames, thingOf, things } from '#contract/ai/things.ts';
import type { SkillCategory } from '#contract/skills.ts';

/** A type of content that users can ask the AI for. */
export interface AIType {
  /**
   * Also begins the default prompt, unless the caller of `type` gives another one.
   */
  readonly name: string;
  readonly short?: string;
  /** Begins the prompt, and leaves the rest to the user. */
  readonly prompt: string;
  /** The list of its finished examples. */
  readonly ex: string;
  /**
   * `made` takes it from the thing; entries built with `type` have one only if they name it.
   */
  readonly icon?: IconName;
  /** Only the service can make it. */
  readonly localHide?: boolean;
  /** The thing that it becomes. A type without one leaves that to the words. */
  readonly makes?: MadeName;
}

export interface AICategory {
  /**
   * Must be unique and match what `placeOf` returns: a thing whose place equals no id here would
   * be left out of the catalogue without an error.
   */
  readonly id: string;
  readonly name: string;
  readonly short?: string;
  readonly icon: IconName;
  /**
   * In the exported list the hand-arranged types come first and the appended things follow.
   */
  readonly children: readonly AIType[];
}

/**
 * The default prompt is made from the `name` argument before `more` is spread. A name given in
 * `more` therefore changes what is shown but not the prompt: `made('barchart', 'Chart of ',
 * 'charts', { name: 'Chart' })` has to spell out its prompt, or it would begin with the label of
 * the thing.
 */
const type = (name: string, ex: string, prompt = `${name} of `, more: Partial<AIType> = {}): AIType => ({ name, ex, prompt, ...more });

/** A type with the name and the icon of the thing that it makes. */
const made = (makes: MadeName, prompt?: string, ex: string = makes, more: Partial<AIType> = {}): AIType =>
  type(thingOf(makes).label, ex, prompt, { icon: things[makes].icon, localHide: thingOf(makes).needsServer === true, makes, ...more });

/**
 * "AWS" gives the name "AWS architecture", the prompt "AWS architecture for " and the short name
 * "AWS".
 */
const architecture = (name: string, ex: string) =>
  type(`${name} architecture`, ex, `${name} architecture for `, { makes: 'architecture', short: name });
/**
 * The article goes by the first letter, not the sound: "Office" becomes "Floor plan of an office
 * with " and "Shop" becomes "Floor plan of a shop with ". A name such as "Event", which does not
 * read well this way, is built with `type` instead.
 */
const floorPlan = (name: string, ex: string) =>
  type(name, ex, `Floor plan of ${/^[aeiou]/i.test(name) ? 'an' : 'a'} ${name.toLowerCase()} with `, { makes: 'floorplan' });

/**
 * Passing `undefined` keeps a default: `made('wheel', undefined, undefined, …)` begins its prompt
 * with the thing's label and uses `wheel` as its list of examples. Several types may make the same
 * thing, as the UML, network and circuit diagrams all make a flowchart. Prompts end in a space
 * because the user's words follow directly, and for types that make something other than text
 * those words must lead back to the same output, which the tests check.
 */
const arranged: readonly AICategory[] = [
  {
    id: 'ui',
    name: 'Screens and prototypes',
    short: 'Screens',
    icon: 'device-mobile',
    children: [
      made('screen', undefined, 'wireframe'),
      made('prototype'),
      made('poster', 'Design for ', 'design'),
      made('simulation'),
      type('Site map', 'sitemap', 'Site map for ', { makes: 'tree', icon: 'sitemap' }),
    ],
  },
  {
    id: 'workshop',
    name: 'Boards and workshops',
    short: 'Workshops',
    icon: 'note',
    children: [
      made('notes', 'Whiteboard for ', 'whiteboard', { name: 'Whiteboard' }),
      type('Brainstorm', 'brainstorm', 'Brainstorm ideas for ', { makes: 'notes', icon: 'bulb' }),
      made('moodboard', 'Mood board for '),
      made('journey', undefined, 'cjm'),
      made('storyboard', 'Storyboard for '),
      made('poll', 'Poll about '),
      made('ideas', 'List of ideas to be voted on for ', 'upvoteideas', { short: 'Ideas' }),
      made('wheel', undefined, undefined, { short: 'Wheel' }),
    ],
  },
  {
    id: 'diagrams',
    name: 'Diagrams',
    icon: 'hierarchy',
    children: [
      made('flowchart'),
      made('mindmap', 'Mind map about '),
      made('tree', 'Organisation chart of ', 'orgchart', { name: 'Organisation chart', short: 'Org chart' }),
      made('swimlane', 'Swimlane diagram of '),
      made('sequence', undefined, undefined, { short: 'Sequence' }),
      type('UML diagram', 'uml', undefined, { makes: 'flowchart', short: 'UML', icon: 'box' }),
      made('database', 'ER diagram of ', 'erdiagram', { short: 'Database' }),
      made('graph', 'Knowledge graph about ', 'knowledgegraph'),
      type('Network diagram', 'network', undefined, { makes: 'flowchart', short: 'Network', icon: 'world' }),
      type('Circuit', 'circuit', undefined, { makes: 'flowchart', icon: 'bolt' }),
      type('Piping and instrumentation diagram', 'pandid', 'P&ID of ', { makes: 'flowchart', short: 'P&ID', icon: 'settings' }),
      type('Biology diagram', 'bio', 'Diagram of ', { makes: 'flowchart', short: 'Biology', icon: 'activity' }),
      type('Any diagram', 'diagram', 'Diagram of ', { makes: 'flowchart' }),
    ],
  },
  {
    id: 'cloud',
    name: 'Cloud architecture',
    short: 'Cloud',
    icon: 'stack-2',
    children: [
      made('architecture', 'Cloud architecture for ', 'cloudarchitecture', { short: 'Any cloud' }),
      type('Isometric cloud diagram', 'cloudisometric', undefined, { makes: 'architecture', short: 'Isometric', icon: 'cube' }),
      architecture('AWS', 'aws'),
      architecture('Azure', 'azure'),
      architecture('Google Cloud', 'gcloud'),
      architecture('Oracle Cloud', 'oracle'),
      architecture('SAP', 'sap'),
      type('Kubernetes diagram', 'kubernetes', undefined, { makes: 'architecture', short: 'Kubernetes' }),
    ],
  },
  {
    id: 'planning',
    name: 'Planning',
    icon: 'calendar',
    children: [
      made('kanban', 'Kanban board for ', undefined, { short: 'Kanban' }),
      made('gantt', 'Gantt chart for ', undefined, { short: 'Gantt' }),
      made('timeline'),
      made('calendar', 'Calendar for '),
      made('checklist', 'Checklist for '),
      type('Project plan', 'planproject', 'Project plan for ', { icon: 'flag' }),
      type('Campaign plan', 'plancampaign', 'Campaign plan for ', { icon: 'send' }),
      type('Event plan', 'planevent', 'Event plan for ', { icon: 'calendar-event' }),
      type('Launch plan', 'planlaunch', 'Launch plan for ', { icon: 'arrow-up-right' }),
      type('Personal plan', 'planpersonal', 'Personal plan for ', { icon: 'user' }),
      type('Strategy', 'planstrategy', 'Strategy for ', { icon: 'crown' }),
    ],
  },
  {
    id: 'content',
    name: 'Texts and data',
    short: 'Texts, data',
    icon: 'file-text',
    children: [
      made('document', 'Document about '),
      made('text', 'Write '),
      made('barchart', 'Chart of ', 'charts', { name: 'Chart' }),
      made('table', undefined, 'datatable'),
      made('spreadsheet', 'Spreadsheet for '),
    ],
  },
  {
    id: 'maps',
    name: 'Maps',
    icon: 'map-pin',
    children: [
      made('map', undefined, 'location'),
      made('regionmap', 'Map of countries by ', undefined, { short: 'Regions' }),
      made('strategymap'),
    ],
  },
  {
    id: 'floorplans',
    name: 'Floor plans',
    icon: 'home',
    children: [
      floorPlan('Home', 'floorplanhome'),
      floorPlan('Office', 'floorplanoffice'),
      floorPlan('Shop', 'floorplanretail'),
      floorPlan('Practice', 'floorplancare'),
      type('Event', 'floorplanevent', 'Floor plan for ', { makes: 'floorplan' }),
      type('Blueprint', 'floorplanblueprint', undefined, { makes: 'floorplan' }),
      type('Sketched floor plan', 'floorplansketch', undefined, { makes: 'floorplan', short: 'Sketch', icon: 'pencil' }),
    ],
  },
  {
    id: 'media',
    name: 'Pictures and media',
    short: 'Media',
    icon: 'photo',
    children: [
      made('image', 'Create image of '),
      made('video', 'Video about ', undefined, { localHide: true }),
      made('model3d', 'Create a 3D model of ', '3dshapes'),
      type('Isometric drawing', 'isometric3d', undefined, { makes: 'image', localHide: true, short: 'Isometric', icon: 'box' }),
    ],
  },
];

/** The category of a thing that is not listed above. */
const places: Readonly<Record<SkillCategory, string>> = {
  diagrams: 'diagrams',
  planning: 'planning',
  workshops: 'workshop',
  screens: 'ui',
  writing: 'content',
  data: 'content',
  general: 'content',
};

/**
 * Holds outputs rather than names, so a thing counts as listed when another name with the same
 * output is. Types without `makes`, such as the plans, add nothing, and the repeated flowcharts
 * collapse into one entry.
 */
const placed = new Set(arranged.flatMap(({ children }) => children.flatMap(({ makes }) => (makes ? [outputOf(makes)] : []))));
const others = thingNames.filter((name) => !placed.has(outputOf(name)));
/**
 * The need for the service is looked at first, so such a thing goes to the media whatever its own
 * category. Otherwise `places` decides, where several categories may share one place: writing,
 * data and general things all end up under "Texts and data".
 */
const placeOf = (name: MadeName) => (thingOf(name).needsServer ? 'media' : places[thingOf(name).category]);

/** The types of content that users can ask Veka for, by category: every thing, and special uses of some. */
export const QZ_AITypes: readonly AICategory[] = arranged.map((category) => ({
  ...category,
  children: [...category.children, ...others.filter((name) => placeOf(name) === category.id).map((name) => made(name))],
}));
