/*
 * Puts a given word into a component, with one function for each kind that takes text, kept in a
 * map by the name of the kind. `into` builds the entries: it finds the component on the page and
 * runs the kind's own way of writing inside one `QZ_ChangeManager.edit`, so that even a word that
 * needs several changes is a single edit. The random source chooses columns, parents and places.
 * window.ts goes through the map to write numbered words or one text into all kinds, and reads the
 * keys as the list of kinds.
 */
import { nodesOf } from '#contract/powerups/tree.ts';
import type { QZ_CheckList_ID } from '#editor/components/workshop/lists/QZ_CheckList_ID.ts';
import type { QZ_SpinningWheel_ID } from '#editor/components/workshop/voting/QZ_SpinningWheel_ID.ts';
import type { QZ_UpvoteIdeas_ID } from '#editor/components/workshop/voting/QZ_UpvoteIdeas_ID.ts';
import { QZ_ChangeManager } from '#editor/model/QZ_ChangeManager.ts';
import type { QZ_Page } from '#editor/model/QZ_Page.ts';
import type { QZ_BoardTable_ID } from '#editor/powerups/boardtable/QZ_BoardTable_ID.ts';
import type { QZ_Calendar_ID } from '#editor/powerups/calendar/QZ_Calendar_ID.ts';
import type { QZ_CodeBlock_ID } from '#editor/powerups/code/QZ_CodeBlock_ID.ts';
import type { QZ_Design_ID } from '#editor/powerups/design/QZ_Design_ID.ts';
import { opsOfTree, treeOf } from '#editor/powerups/document/additions.ts';
import type { QZ_Document_ID } from '#editor/powerups/document/QZ_Document_ID.ts';
import type { QZ_FloorPlan_ID } from '#editor/powerups/floor-plan/QZ_FloorPlan_ID.ts';
import type { QZ_GanttChart_ID } from '#editor/powerups/gantt/QZ_GanttChart_ID.ts';
import type { QZ_CustomerJourney_ID } from '#editor/powerups/journey/QZ_CustomerJourney_ID.ts';
import type { QZ_Kanban_ID } from '#editor/powerups/kanban/QZ_Kanban_ID.ts';
import type { QZ_KnowledgeGraph_ID } from '#editor/powerups/knowledge-graph/QZ_KnowledgeGraph_ID.ts';
import type { QZ_Maps_ID } from '#editor/powerups/map/markers/QZ_Maps_ID.ts';
import type { QZ_MapRegions_ID } from '#editor/powerups/map/regions/QZ_MapRegions_ID.ts';
import type { QZ_StrategyMap_ID } from '#editor/powerups/map/strategy/QZ_StrategyMap_ID.ts';
import type { QZ_Markdown2_ID } from '#editor/powerups/markdown/QZ_Markdown2_ID.ts';
import type { QZ_MindMap_ID } from '#editor/powerups/mind-map/QZ_MindMap_ID.ts';
import type { QZ_Spreadsheet_ID } from '#editor/powerups/spreadsheet/QZ_Spreadsheet_ID.ts';
import type { QZ_StoryBoard_ID } from '#editor/powerups/storyboard/QZ_StoryBoard_ID.ts';
import type { QZ_Swimlane_ID } from '#editor/powerups/swimlane/QZ_Swimlane_ID.ts';
import type { QZ_Timeline_ID } from '#editor/powerups/timeline/QZ_Timeline_ID.ts';
import type { QZ_TreeDiagram_ID } from '#editor/powerups/tree-diagram/QZ_TreeDiagram_ID.ts';
import type { QZ_VideoMaker_ID } from '#editor/powerups/video/QZ_VideoMaker_ID.ts';
import type { QZ_Wireframe_ID } from '#editor/powerups/wireframe/QZ_Wireframe_ID.ts';
import type { randomNumbers } from '#editor/testing/random-edits.ts';

type Random = ReturnType<typeof randomNumbers>;
/**
 * The answer is of no use to callers, so a writer may return whatever its last change gives.
 */
type Writer = (page: QZ_Page, word: string, random: Random) => unknown;

/** How somebody puts one more word into a kind of component. Nobody ever takes one away. */
const into = <Kind>(name: string, write: (kind: Kind, word: string, random: Random) => unknown): [string, Writer] => [
  `QZ_${name}_ID`,
  (page, word, random) => {
    // Components are looked up by a `cid` that equals their kind: "Kanban" leads to
    // `QZ_Kanban_ID`. Where the page has none, nothing is written and nothing thrown, so a test
    // has to place one of each kind beforehand.
    const component = page.getComponentByCID(`QZ_${name}_ID`);
    // The cast rests on the name alone. The compiler does not notice if the name and the type
    // argument of an entry belong to different kinds.
    if (component) QZ_ChangeManager.edit([component], () => write(component as Kind, word, random));
  },
];

/**
 * Writers only add, so that a word found missing later was lost by the exchange and not by another
 * writer. They take `pick` and `next` off the random source and call them bare, so these must not
 * depend on `this`. In the spreadsheet, the first letter of a word gives the column and its digits
 * plus one the row: "ada3x" goes to A4. Names with the same first letter would therefore write
 * over each other's cells.
 */
export const writers = new Map<string, Writer>([
  into<QZ_Kanban_ID>('Kanban', (board, title, { pick }) =>
    board.change('addcard', { columnId: pick(board.document?.columns ?? [])?.id ?? '', title }),
  ),
  into<QZ_GanttChart_ID>('GanttChart', (chart, title, { pick }) =>
    chart.change('addtask', { groupId: pick(chart.document?.columns ?? [])?.id ?? '', title }),
  ),
  into<QZ_Swimlane_ID>('Swimlane', (lanes, title) => {
    // The new row goes below the last one, and the answer of this change is its id, which the
    // title needs. Both changes belong to the same edit.
    const rowId = lanes.change('addrow', { below: lanes.document?.rows.at(-1)?.id ?? '' });
    lanes.change('setrowtitle', { rowId: String(rowId), title });
  }),
  into<QZ_Calendar_ID>('Calendar', (calendar, title) =>
    calendar.change('addevent', { event: { title, start: '2027-01-01T09:00:00.000Z', end: '2027-01-01T10:00:00.000Z' } }),
  ),
  into<QZ_Timeline_ID>('Timeline', (timeline, title) => timeline.change('addevent', { event: { title, date: '1999' } })),
  into<QZ_MapRegions_ID>('MapRegions', (map, name) => map.change('addregions', { regions: [{ name }] })),
  // A cell for each word; the later ones lie beyond the first rows and columns.
  into<QZ_Spreadsheet_ID>('Spreadsheet', (sheet, text) =>
    sheet.change('setcells', { values: { [`${/[a-z]/i.exec(text)?.[0].toUpperCase()}${Number(text.replace(/\D/g, '')) + 1}`]: text } }),
  ),
  into<QZ_StoryBoard_ID>('StoryBoard', (story, title) => story.change('addframe', { frame: { title } })),
  into<QZ_TreeDiagram_ID>('TreeDiagram', (tree, name, { pick }) => {
    // There is no node to add to until a kind of diagram is chosen, so the first word chooses one.
    if (!tree.tree) tree.pickFlavor(pick(['orgchart', 'wbs', 'sitemap']));
    const id = pick(nodesOf(tree.tree)).id;
    // The parent may be any node, also one that another window has just added, so trees grow in
    // depth as well as in width.
    tree.change('addChildNode', { parentId: id, name });
  }),
  into<QZ_MindMap_ID>('MindMap', (map, topic, { pick }) => {
    // The topic is set by a second change, under the id that the first one answers, as `addchild`
    // is given no text here.
    const id = map.change('addchild', { parentId: pick(nodesOf(map.document?.nodeData)).id });
    map.change('settopic', { id: String(id), topic });
  }),
  into<QZ_KnowledgeGraph_ID>('KnowledgeGraph', (graph, label, { pick }) => {
    // The new node hangs on a random one that exists, and gets its label afterwards by the id
    // answered.
    const id = graph.change('addConnectedNode', { id: pick(graph.document?.nodes ?? [])?.id ?? '' });
    graph.change('setlabel', { id: String(id), label });
  }),
  into<QZ_Wireframe_ID>('Wireframe', (wireframe, text, { next }) => {
    wireframe.addWidgetFromPalette('text', next(300), next(600), {});
    // The id comes from the end of the list, so this relies on the new widget being the last node.
    // Nothing may be added between the two lines.
    wireframe.change('write', { id: wireframe.document?.nodes.at(-1)?.id ?? '', text });
  }),
  into<QZ_Design_ID>('Design', (design, text, { next }) => {
    // A design without a page gets its size first; later words find the page and leave it alone.
    if (!design.page) design.change('resizePage', { w: 1080, h: 1080 });
    design.change('addEls', { els: [{ type: 'text', text, size: 40, x: next(600), y: next(800), w: 300 }] });
  }),
  into<QZ_VideoMaker_ID>('VideoMaker', (video, text, { next }) => {
    // As with designs, the page has to exist before the first element.
    if (!video.page) video.change('resizePage', { w: 1080, h: 1080 });
    video.change('addEls', { els: [{ type: 'text', text, x: next(800), y: next(800) }] });
  }),
  into<QZ_FloorPlan_ID>('FloorPlan', (plan, text, { next }) => plan.change('addlabel', { x: next(60), y: next(60), text })),
  into<QZ_Maps_ID>('Maps', (map, title, { next }) =>
    map.change('addmarker', { marker: { title, coordinates: [next(100), next(60)], emoji: '📍' } }),
  ),
  into<QZ_StrategyMap_ID>('StrategyMap', (map, label, { next }) =>
    map.change('addshape', { shape: { type: 'marker', coordinates: [next(60), next(60)], label } }),
  ),
  into<QZ_CustomerJourney_ID>('CustomerJourney', (map, stage) =>
    map.change('updatestage', { stageId: String(map.change('addstage')), stage: { stage } }),
  ),
  into<QZ_BoardTable_ID>('BoardTable', (table, text, { pick }) => {
    // Adding at the current length appends: with three rows the new one gets index 3.
    table.change('addrow', { at: table.document?.rows.length ?? 0 });
    // The rows are read anew after the change, so the last one is the row just added. The column
    // is any of those there are.
    table.change('settext', {
      rowId: table.document?.rows.at(-1)?.id ?? '',
      fieldId: pick(table.document?.cols ?? [])?.id ?? '',
      text,
    });
  }),
  into<QZ_Document_ID>('Document', (document, text) => {
    // Goes from operations to a tree and back to add a paragraph at the end. `settext` thus
    // receives the whole document and not just the new paragraph, which makes it a hard case when
    // others write at the same time.
    const tree = treeOf(document.ops);
    tree.content = [...(tree.content ?? []), { type: 'paragraph', content: [{ type: 'text', text }] }];
    document.change('settext', { ops: opsOfTree(tree) });
  }),
  into<QZ_Markdown2_ID>('Markdown2', (document, word) => Object.assign(document, { source: `${document.source} ${word}` })),
  into<QZ_CodeBlock_ID>('CodeBlock', (code, word) => Object.assign(code, { source: `${code.source}${word}();\n` })),
  into<QZ_SpinningWheel_ID>('SpinningWheel', (wheel, word) => wheel.addOption(word)),
  into<QZ_CheckList_ID>('CheckList', (list, item) => list.addTodoItem({ item, checked: false })),
  into<QZ_UpvoteIdeas_ID>('UpvoteIdeas', (board, idea) => board.addIdea(idea)),
]);
