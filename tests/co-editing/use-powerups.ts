/*
 * Makes one random edit to one component of a page, for co-editing tests. A call first draws a
 * text and a colour, then picks one function from the list at the end. That function reads its
 * component's document as it stands at that moment, draws ids from it and picks one command to
 * run. An id drawn this way names something this window knows, or is '' where the list is empty.
 * Many of the functions turn an addition into a deletion once a size limit is reached, which keeps
 * documents small over a long run of calls.
 */
import type { JSONContent } from '@tiptap/core';
import { getCellId } from '#contract/powerups/spreadsheet/cells.ts';
import { nodesOf } from '#contract/powerups/tree.ts';
import { QZ_ChangeManager } from '#editor/model/QZ_ChangeManager.ts';
import type { QZ_Page } from '#editor/model/QZ_Page.ts';
import type { QZ_BoardTable_ID } from '#editor/powerups/boardtable/QZ_BoardTable_ID.ts';
import type { QZ_Calendar_ID } from '#editor/powerups/calendar/QZ_Calendar_ID.ts';
import { opsOfTree, treeOf } from '#editor/powerups/document/additions.ts';
import type { QZ_Document_ID } from '#editor/powerups/document/QZ_Document_ID.ts';
import type { QZ_GanttChart_ID } from '#editor/powerups/gantt/QZ_GanttChart_ID.ts';
import type { QZ_CustomerJourney_ID } from '#editor/powerups/journey/QZ_CustomerJourney_ID.ts';
import type { QZ_Kanban_ID } from '#editor/powerups/kanban/QZ_Kanban_ID.ts';
import type { QZ_KnowledgeGraph_ID } from '#editor/powerups/knowledge-graph/QZ_KnowledgeGraph_ID.ts';
import type { QZ_Maps_ID } from '#editor/powerups/map/markers/QZ_Maps_ID.ts';
import type { QZ_MapRegions_ID } from '#editor/powerups/map/regions/QZ_MapRegions_ID.ts';
import type { QZ_StrategyMap_ID } from '#editor/powerups/map/strategy/QZ_StrategyMap_ID.ts';
import type { QZ_MindMap_ID } from '#editor/powerups/mind-map/QZ_MindMap_ID.ts';
import type { QZ_DataSimulator_ID } from '#editor/powerups/simulator/QZ_DataSimulator_ID.ts';
import type { QZ_Spreadsheet_ID } from '#editor/powerups/spreadsheet/QZ_Spreadsheet_ID.ts';
import type { QZ_StoryBoard_ID } from '#editor/powerups/storyboard/QZ_StoryBoard_ID.ts';
import type { QZ_Swimlane_ID } from '#editor/powerups/swimlane/QZ_Swimlane_ID.ts';
import type { QZ_Timeline_ID } from '#editor/powerups/timeline/QZ_Timeline_ID.ts';
import type { QZ_TreeDiagram_ID } from '#editor/powerups/tree-diagram/QZ_TreeDiagram_ID.ts';
import type { QZ_VideoMaker_ID } from '#editor/powerups/video/QZ_VideoMaker_ID.ts';
import type { QZ_Wireframe_ID } from '#editor/powerups/wireframe/QZ_Wireframe_ID.ts';
import type { randomNumbers } from '#editor/testing/random-edits.ts';

/** One thing that a user may do to the power-ups of a page, each of which has its kind as its `cid`. */
export function usePowerUps(page: QZ_Page, { next, pick }: ReturnType<typeof randomNumbers>): void {
  // The cast is unchecked, so name and type argument must be kept in step by hand:
  // find<QZ_Kanban_ID>('Kanban') looks up the cid QZ_Kanban_ID.
  const find = <Kind>(name: string) => page.getComponentByCID(`QZ_${name}_ID`) as Kind;
  const [kanban, swimlane, calendar] = [find<QZ_Kanban_ID>('Kanban'), find<QZ_Swimlane_ID>('Swimlane'), find<QZ_Calendar_ID>('Calendar')];
  const spreadsheet = find<QZ_Spreadsheet_ID>('Spreadsheet');
  const [gantt, timeline, diagram] = [
    find<QZ_GanttChart_ID>('GanttChart'),
    find<QZ_Timeline_ID>('Timeline'),
    find<QZ_TreeDiagram_ID>('TreeDiagram'),
  ];
  const wireframe = find<QZ_Wireframe_ID>('Wireframe');
  // Both are drawn on each call, whichever component is then edited. The texts run from Text 0 to
  // Text 999, so two edits may well write the same one.
  const [title, color] = [`Text ${next(1000)}`, pick(['#112233', '#445566', '#778899'])];
  // An outline of two levels, such as Text 7 with Text 7 b beneath it, shared by the tree, the
  // mind map and the graph for their paste actions.
  const pasted = [{ text: title, items: [{ text: `${title} b`, items: [] }] }];
  // An absent or empty list yields '', so the result can go into a command as an id without a
  // check at each call.
  const oneOf = (items: readonly { readonly id: string }[] = []) => pick(items)?.id ?? '';
  /** A place in a list, as a drag names it. */
  const drop = (items: readonly { readonly id: string }[] = [], id = oneOf(items)) => ({
    id,
    before: items.slice(next(items.length + 1)).map((item) => item.id),
  });

  // The functions from here on share one shape: read the document, draw the targets, then pick one
  // arrow function and call it. A draw written inside an arrow function is made only if that one
  // is picked.
  const ofKanban = () => {
    const { columns = [] } = kanban.document ?? {};
    // The two draws are independent, so a card may move to another column or within its own.
    const [list, other] = [pick(columns), pick(columns)];
    const [columnId, cardId] = [list?.id ?? '', oneOf(list?.cards)];
    const person = { id: `${next(9)}@example.com`, name: title };
    // In movecard the id comes from one column and the order from the other. If that other column
    // holds a, b, c and drop draws 1, before is b and c, which places the card after a; a draw of
    // 3 leaves before empty, the end of the list. A cardId of '' is passed on as it is, since a
    // default parameter replaces only undefined. Columns are added up to five and deleted from
    // there on.
    pick([
      () => kanban.change('addcard', { columnId, title }),
      () => kanban.change('addcard', { columnId, title }),
      () => kanban.change('movecard', { ...drop(other?.cards, cardId), listId: other?.id ?? '' }),
      () => kanban.change('updatecard', { cardId, card: pick([{ title }, { description: title }, { assignees: [person] }]) }),
      () => kanban.change('deletecard', { cardId }),
      () => kanban.change('movecolumn', drop(columns)),
      () => (columns.length < 5 ? kanban.change('addcolumn', { title }) : kanban.change('deletecolumn', { columnId })),
      () => kanban.change('setlistcolor', { color }),
    ])();
  };
  const ofSwimlane = () => {
    const { rows = [] } = swimlane.document ?? {};
    const rowId = oneOf(rows);
    // Rows are added below a drawn row while there are fewer than six; from six on the same choice
    // deletes one. The resize step runs from -40 to 39, so rows shrink about as often as they
    // grow.
    pick([
      () => (rows.length < 6 ? swimlane.change('addrow', { below: rowId }) : swimlane.change('deleterow', { rowId })),
      () => swimlane.change('moverow', drop(rows)),
      () => swimlane.change('resizerow', { rowId, by: next(80) - 40 }),
      () => swimlane.change('setrowtitle', { rowId, title }),
      () => swimlane.change('setrowcolor', { color }),
    ])();
  };
  const ofCalendar = () => {
    const eventId = oneOf(calendar.document?.events);
    // The month is 0, January, and the day runs from 0 to 27. Day 0 is valid for Date.UTC and
    // rolls back to 31 December 2026, so events can fall on both sides of the new year.
    const start = new Date(Date.UTC(2027, 0, next(28), 9)).toISOString();
    // Events start and end at the same instant. The feed has only nine ids, feed-0 to feed-8, so
    // later syncs often bring an id that came before, and its uid is drawn apart from it, so the
    // two need not match.
    pick([
      () => calendar.change('addevent', { event: { title, start, end: start } }),
      () => calendar.change('updateevent', { eventId, event: pick([{ title }, { start, end: start }, { color }]) }),
      () => calendar.change('deleteevent', { eventId }),
      () => calendar.change('settheme', { theme: pick(['dark', 'blue', 'default']) }),
      () => calendar.change('syncical', { url: title, events: [{ id: `feed-${next(9)}`, uid: `${next(9)}`, title, start }] }),
    ])();
  };
  const ofGantt = () => {
    const { columns = [] } = gantt.document ?? {};
    // As with the kanban, the task comes from the first group and its destination from the second,
    // which may be the same group.
    const [group, other] = [pick(columns), pick(columns)];
    const [groupId, taskId] = [group?.id ?? '', oneOf(group?.cards)];
    // Adding 10 keeps the day at two digits, from 2027-03-10 to 2027-03-29, so the string remains
    // a valid date. Start and end are set by separate edits, so an end may come before its start.
    pick([
      () => gantt.change('addtask', { groupId, title }),
      () => gantt.change('addtasks', { groupId, after: taskId, tasks: [{ title }, { title }] }),
      () => gantt.change('movetask', { ...drop(other?.cards, taskId), listId: other?.id ?? '' }),
      () => gantt.change('settaskday', { taskId, name: pick(['startDate', 'endDate']), day: `2027-03-${10 + next(20)}` }),
      () => gantt.change('updatetask', { taskId, task: pick([{ title }, { progress: next(100) }]) }),
      () => gantt.change('deletetask', { taskId }),
      () => gantt.change('movegroup', drop(columns)),
      () => (columns.length < 5 ? gantt.change('addgroup', { title }) : gantt.change('deletegroup', { groupId })),
    ])();
  };
  const ofTimeline = () => {
    const eventId = oneOf(timeline.document?.events);
    // A bare year from 1900 to 2099, held as a string.
    const date = `${1900 + next(200)}`;
    pick([
      () => timeline.change('addevent', { event: { title, date } }),
      () => timeline.change('updateevent', { eventId, event: pick([{ title }, { date }, { description: title }]) }),
      () => timeline.change('deleteevent', { eventId }),
      () => timeline.change('setlayout', { layout: pick(['horizontal', 'vertical']) }),
    ])();
  };
  const ofTree = () => {
    const nodes = nodesOf(diagram.tree);
    // Both ids come from the whole tree, so a branch may be dropped on itself or on one of its own
    // descendants, and moveBranch has to cope with that.
    const [id, dropId] = [oneOf(nodes), oneOf(nodes)];
    // An empty tree has no node to act on, so the only edit made here is to choose a flavor.
    if (nodes.length === 0) return diagram.pickFlavor(pick(['orgchart', 'wbs', 'sitemap']));
    // The limit of 40 guards child nodes and pasting but not siblings, so the tree can pass 40
    // before a deletion is picked. The last entry deletes in one draw of three and otherwise does
    // nothing, which keeps deletions from emptying the tree too fast.
    pick([
      () => (nodes.length < 40 ? diagram.change('addChildNode', { parentId: id, name: title }) : diagram.change('deleteNode', { id })),
      () => diagram.change('addSiblingNode', { id, name: title }),
      () => nodes.length < 40 && diagram.pasteItems(pasted),
      () => diagram.moveBranch(id, dropId, pick(['before', 'child', 'after'])),
      () => diagram.moveBranch(id, dropId, 'child'),
      () => diagram.change('updateNode', { id, node: pick([{ name: title }, { role: title }]) }),
      () => diagram.change('setcolor', { id, color }),
      () => next(3) === 0 && diagram.change('deleteNode', { id }),
    ])();
  };
  const ofMindMap = () => {
    const map = find<QZ_MindMap_ID>('MindMap');
    const { nodeData, arrows = [], summaries = [] } = map.document ?? {};
    const topics = nodesOf(nodeData);
    const [id, dropId] = [oneOf(topics), oneOf(topics)];
    // These are the children of a topic drawn apart from id and dropId; the summary below spans
    // some of them.
    const siblings = pick(topics)?.children.map((topic) => topic.id) ?? [];
    // A summary takes a run from a random child to the last: children a, b, c with a draw of 1
    // give b and c. The id to delete is drawn from arrows and summaries joined, while the command
    // is drawn separately, so deletearrow may be given the id of a summary. At 40 topics the two
    // ids to delete may be equal, or one may lie under the other.
    pick([
      () => (topics.length < 40 ? map.change('addchild', { parentId: id }) : map.change('deletetopics', { ids: [id, dropId] })),
      () => map.change('addsibling', { id }),
      () => topics.length < 40 && map.pasteItems(pasted),
      () => map.moveBranch(id, dropId, pick(['before', 'child', 'after'])),
      () => map.moveBranch(id, dropId, 'child', next(2)),
      () => map.change('settopic', { id, topic: title }),
      () => map.change('setexpanded', { id, expanded: next(4) > 0 }),
      () => arrows.length < 9 && map.change('addarrow', { from: id, to: dropId, delta1: { x: 9, y: 9 }, delta2: { x: 9, y: 9 } }),
      () => summaries.length < 9 && map.change('addsummary', { ids: siblings.slice(next(siblings.length)), hasSides: true }),
      () => map.change(pick(['deletearrow', 'deletesummary']), { id: oneOf([...arrows, ...summaries]) }),
      () => next(3) === 0 && map.change('deletetopics', { ids: [id] }),
    ])();
  };
  const ofGraph = () => {
    const graph = find<QZ_KnowledgeGraph_ID>('KnowledgeGraph');
    const { nodes = [], edges = [] } = graph.document ?? {};
    // Both ends may be the same node, so an edge from a node to itself is among the edits tried.
    const [id, to] = [oneOf(nodes), oneOf(nodes)];
    // The limit of 15 covers both ways of adding nodes. An empty label is among the choices for a
    // relationship, so a label once written can be blanked again.
    pick([
      () => (nodes.length < 15 ? graph.change('addConnectedNode', { id }) : graph.change('deleteNode', { id })),
      () => nodes.length < 15 && graph.pasteItems(pasted),
      () => graph.change('addEdge', { from: id, to }),
      () => graph.change('adjustWeight', { id, delta: pick([-1, 1]) }),
      () => graph.change('setlabel', { id, label: title }),
      () => graph.change('setrelationship', { id: oneOf(edges), label: pick(['', title]) }),
      () => graph.change('deleteEdge', { id: oneOf(edges) }),
      () => next(2) === 0 && graph.change('deleteNode', { id }),
    ])();
  };
  const ofWireframe = () => {
    const { nodes = [] } = wireframe.document ?? {};
    const [id, other] = [oneOf(nodes), oneOf(nodes)];
    // Adding 20 gives a size of 20 to 219 by 20 to 119, so a reshape does not bring a widget down
    // to nothing.
    const place = { id, x: next(300), y: next(700), width: 20 + next(200), height: 20 + next(100), angle: 0, scale: 1 };
    // A paste copies the drawn node and its direct children; deeper descendants are not included,
    // as the filter compares only the immediate parent. A move without a parent is tried beside
    // one with a parent, and id and other may be the same node. Changes of device and size mode
    // affect the whole wireframe, so they go ahead in only one draw of three.
    pick([
      () =>
        nodes.length < 30
          ? wireframe.addWidgetFromPalette(
              pick(['box', 'button', 'panel', 'text', 'tabbar']),
              next(300),
              next(700),
              pick([{}, { layout: 'vertical', sizing: 'hug' }]),
            )
          : wireframe.change('delete', { ids: [id] }),
      () => wireframe.change('move', { ids: [id], parent: other }),
      () => wireframe.change('move', { ids: [id] }),
      () => wireframe.change('reshape', { things: [place], host: { parent: other } }),
      () => wireframe.change('group', { ids: [id, other] }),
      () => wireframe.change('stack', { ids: [id, other] }),
      () => wireframe.change('free', { ids: [id] }),
      () => wireframe.change('order', { ids: [id], how: pick(['front', 'back', 'forward', 'backward']) }),
      () => wireframe.change('write', { id, text: title }),
      () => wireframe.change('paste', { copies: { nodes: nodes.filter((node) => node.id === id || node.parent === id) } }),
      () => next(3) === 0 && wireframe.switchDevice(pick(['phone', 'desktop', 'tablet', 'none'])),
      () => next(3) === 0 && wireframe.setSizeMode(pick(['', 'fit', 'scroll', 'free'])),
    ])();
  };
  const ofSpreadsheet = () => {
    const { rows = 1, cols = 1, data = {} } = spreadsheet.document ?? {};
    // Columns start from 1, so no edit here clears, overwrites or deletes column 0, where the row
    // names are kept. Rows start from 0.
    const [row, col] = [next(rows), 1 + next(cols - 1)];
    // Two cells of one column, which are the same cell if both row draws agree.
    const cells = [getCellId(row, col), getCellId(next(rows), col)];
    // The first cell names each row, and all that is written there begins with that name.
    const name = `Row ${next(1_000_000)}`;
    // The order matters: the new line must exist before its name is written at the same index. The
    // other way round, the name would replace that of the row already standing there. A change to
    // one step needs the same row in the other.
    const insert = () => {
      spreadsheet.change('insertlines', { axis: 'rows', at: row });
      spreadsheet.change('setcells', { values: { [getCellId(row, 0)]: name } });
    };
    // The text repeats the name of its row, as in Row 52: Text 7, so a value that ends up in the
    // wrong row after concurrent inserts, moves and deletions can be told from its text.
    const write = () => spreadsheet.change('setcells', { values: { [getCellId(row, col)]: `${data[getCellId(row, 0)]}: ${title}` } });
    // Writing stands three times so that there is content for the line edits to disturb. Below 16
    // rows a row is inserted and named within one edit call; from 16 on one is deleted. Columns
    // follow the same pattern at 10, and as col is at least 1, a new column goes in after the
    // names.
    pick([
      write,
      write,
      write,
      () => (rows < 16 ? QZ_ChangeManager.edit([spreadsheet], insert) : spreadsheet.change('deletelines', { axis: 'rows', at: row })),
      () => spreadsheet.change('deletelines', { axis: 'rows', at: row }),
      () => spreadsheet.change(cols < 10 ? 'insertlines' : 'deletelines', { axis: 'cols', at: col }),
      () => spreadsheet.change('movelines', { axis: 'rows', at: row, to: next(rows) }),
      () => spreadsheet.change('clearcells', { cells }),
      () => spreadsheet.change('setBgColor', { cells, color }),
      () => spreadsheet.change('toggleBold', { cells }),
      () => spreadsheet.change('setsizes', { axis: 'rows', lines: [row], size: 30 + next(40) }),
    ])();
  };
  const ofMap = () => {
    const map = find<QZ_Maps_ID>('Maps');
    const id = oneOf(map.document?.markers);
    // The pair runs from -150 to 149 and from -60 to 59. Without as const its type would widen to
    // an array of any length.
    const marker = { title, coordinates: [next(300) - 150, next(120) - 60] as const, emoji: pick(['⭐', '📍']) };
    pick([
      () => map.change('addmarker', { marker, applyToAll: next(5) === 0 }),
      () => map.change('editmarker', { id, marker: pick([{ title }, { description: title }, { emoji: '⚓' }]) }),
      () => map.change('delmarker', { id }),
      () => map.change('settitle', { title }),
    ])();
  };
  const ofRegions = () => {
    const map = find<QZ_MapRegions_ID>('MapRegions');
    // Regions are addressed by name and drawn from five fixed ones rather than from the document,
    // so windows often meet on the same region, and an edit or deletion may name one that is not
    // there.
    const name = pick(['France', 'Spain', 'Italy', 'Peru', 'Chad']);
    pick([
      () => map.change('addregions', { regions: [{ name, value: next(50) }] }),
      () => map.change('editregion', { name, region: pick([{ color }, { value: next(50) }, { category: title }]) }),
      () => map.change('deleteregion', { name }),
      () => map.change('palettechange', { color: pick(['Reds', 'Blues']) }),
    ])();
  };
  const ofStrategy = () => {
    const map = find<QZ_StrategyMap_ID>('StrategyMap');
    const id = oneOf(map.document?.shapes);
    const [east, north] = [next(60), next(60)];
    // A right triangle with legs of 5: east 10 and north 20 give the corners 10, 20 and 15, 20 and
    // 10, 25. The first corner is not repeated at the end.
    const zone = [
      [east, north],
      [east + 5, north],
      [east, north + 5],
    ] as const;
    // The shape to edit is drawn without regard to its type, so a zone may be given a label and a
    // marker a width. Moves run from -30 to 29 in both directions.
    pick([
      () => map.change('addshape', { shape: { type: 'zone', coordinates: zone, color } }),
      () => map.change('addshape', { shape: { type: 'marker', coordinates: [east, north], label: title } }),
      () => map.change('editshape', { id, shape: pick([{ color }, { label: title }, { width: next(9) }]) }),
      () => map.change('moveshape', { id, by: [east - 30, north - 30] }),
      () => map.change('deleteshape', { id }),
      () => map.change('settitle', { title }),
    ])();
  };
  const ofJourney = () => {
    const map = find<QZ_CustomerJourney_ID>('CustomerJourney');
    const { stages = [], sections = [] } = map.document ?? {};
    const [stageId, section] = [oneOf(stages), pick(sections)];
    const place = { sectionId: section?.id ?? '', stageId };
    const by = pick([-1, 1] as const);
    const icon = { iconurl: '/svg/default/home.svg', icontype: 'default' };
    // The content is stored URL-encoded: the paragraph Text 7 becomes %3Cp%3EText%207%3C%2Fp%3E.
    const write = () => map.change('setcell', { ...place, cell: { content: encodeURIComponent(`<p>${title}</p>`) } });
    // The type of the drawn section decides how it is filled: a text section gets a cell, an icon
    // section an icon at a stage, and others an icon without a stage, since spreading false adds
    // no property. With no sections at all, this last case runs with a sectionId of ''.
    pick([
      () => (stages.length < 6 ? map.change('addstage') : map.change('deletestage', { stageId })),
      () =>
        sections.length < 5
          ? map.change('addsection', { section: { name: title, type: pick(['text', 'icon', 'graph']), graphs: [] } })
          : map.change('deletesection', place),
      () => map.change('movestage', { stageId, by }),
      () => map.change('movesection', { ...place, by }),
      () => map.change('updatestage', { stageId, stage: pick([{ stage: title }, { color }]) }),
      () =>
        section?.type === 'text'
          ? write()
          : map.change('addicon', { sectionId: place.sectionId, icon, ...(section?.type === 'icon' && { stageId }) }),
      () => section?.type === 'graph' && map.change('setcell', { ...place, cell: { num: next(4) } }),
    ])();
  };
  const ofSimulator = () => {
    const simulator = find<QZ_DataSimulator_ID>('DataSimulator');
    const parameter = (id: string) => ({ id, value: next(50), min: 0, max: 50 });
    // The expression refers to the parameters by id, so the ids a, b and c must stay the same
    // here, in expr and in the setvalue edits below. Values of 10, 20 and 30 make a sum of 60.
    const spec = { title, parameters: ['a', 'b', 'c'].map(parameter), derived: [{ id: 'sum', expr: 'a + b + c' }] };
    // The spec is taken only while there is none, so it does not overwrite values set since; until
    // then the other edits reach a simulator without one.
    pick([
      () => simulator.change('setvalue', { id: pick(['a', 'b', 'c']) ?? '', value: next(50) }),
      () => simulator.change('setvalue', { id: pick(['a', 'b', 'c']) ?? '', value: next(50) }),
      () => simulator.change('settheme', { theme: pick(['light', 'dark']) }),
      () => simulator.change('settitle', { title }),
      () => (simulator.document?.spec ? undefined : simulator.take(spec)),
    ])();
  };
  const ofTable = () => {
    const table = find<QZ_BoardTable_ID>('BoardTable');
    const { rows = [], cols = [] } = table.document ?? {};
    const [rowId, field] = [oneOf(rows), pick(cols)];
    const [fieldId, other] = [field?.id ?? '', oneOf(cols)];
    // A new column's index is drawn from 0 to 6 whatever the present count, so it may lie past the
    // last column. The first settext avoids multi fields, which get a tag by choose instead, while
    // the second writes digits into a field of whatever type. A row or field may also be moved
    // next to itself.
    pick([
      () => (rows.length < 9 ? table.change('addrow', { at: next(rows.length + 1) }) : table.change('deleterow', { rowId })),
      () =>
        cols.length < 7
          ? table.insertColumn(pick(['text', 'number', 'multi', 'stickies']), next(7), title)
          : table.change('deletefield', { fieldId }),
      () =>
        field?.type === 'multi'
          ? table.change('choose', { rowId, fieldId, label: `Tag ${next(9)}` })
          : table.change('settext', { rowId, fieldId, text: title }),
      () => table.change('settext', { rowId, fieldId, text: `${next(900)}` }),
      () => table.change('setcellstyle', { rowId, fieldId, style: { bg: color } }),
      () => table.change('moverow', { rowId, targetId: oneOf(rows), after: next(2) === 0 }),
      () => table.change('movefield', { fieldId, targetId: other, after: next(2) === 0 }),
      () => table.change('convertfield', { fieldId, type: pick(['text', 'select', 'multi', 'number', 'url', 'stickies']) }),
      () => table.change('sort', { fieldId, dir: 1 }),
      () => table.change('updatefield', { fieldId, field: pick([{ name: title }, { w: 100 + next(200) }]) }),
    ])();
  };
  const ofDocument = () => {
    const document = find<QZ_Document_ID>('Document');
    // The edit works on this tree in place: blocks is the tree's own content array where it has
    // one, so splicing it or assigning to a block changes what opsOfTree reads later.
    const tree = treeOf(document.ops);
    const { content: blocks = [] } = tree;
    // The trailing space keeps texts apart when several are appended to one line, as in Text 7
    // Text 12.
    const [place, text] = [next(blocks.length), { type: 'text', text: `${title} ` }];
    const block = blocks[place];
    // Appends the text after what the line already holds; an absent line is passed over, which
    // lets callers hand in the result of a failed lookup.
    const write = (line?: JSONContent) => line && Object.assign(line, { content: [...(line.content ?? []), text] });
    // Cells, rows and tables are built by functions so that each gets an id of its own; a shared
    // constant would repeat one id throughout the table.
    const cell = () => ({ type: 'tableCell', attrs: { id: crypto.randomUUID() }, content: [{ type: 'paragraph', content: [text] }] });
    const row = () => ({ type: 'tableRow', attrs: { id: crypto.randomUUID() }, content: [cell(), cell()] });
    const table = () => ({ type: 'table', attrs: { id: crypto.randomUUID() }, content: [row(), row()] });
    // Either inserts a row at 0 to 2, where an index past the end appends, or writes into the
    // first paragraph of a random cell, reached through block, row, cell and then its first child.
    const inTable = () =>
      pick([() => block?.content?.splice(next(3), 0, row()), () => write(pick(pick(block?.content ?? [])?.content ?? [])?.content?.[0])])();
    const line = () => ({ type: 'paragraph', content: [text] });
    // Assigned over a block, this replaces type and attrs as a whole and leaves the content, so a
    // heading turned into a paragraph loses its level and id but keeps its text.
    const look = pick([
      { type: 'heading', attrs: { level: 2, id: crypto.randomUUID() } },
      { type: 'callout', attrs: { type: 'info' } },
      { type: 'paragraph', attrs: {} },
    ]);
    // Tables have their own path because their content is rows, not text: text appended directly,
    // or a change of type, would leave a node with children that do not belong in it. The second
    // entry deletes only while another block remains.
    const edit = pick([
      () => (blocks.length < 12 ? blocks.splice(place, 0, pick([line, line, table])()) : blocks.splice(place, 1)),
      () => blocks.length > 1 && blocks.splice(place, 1),
      () => (block?.type === 'table' ? inTable() : write(block)),
      () => (block?.type === 'table' ? inTable() : write(block)),
      () => block && block.type !== 'table' && Object.assign(block, look),
    ]);
    // Must run before the pick below, which turns the changed tree into ops. If that pick falls on
    // remember or setaitone, the changed tree is simply dropped.
    edit();
    pick([
      () => document.change('settext', { ops: opsOfTree(tree) }),
      () => document.change('settext', { ops: opsOfTree(tree) }),
      () => document.change('settext', { ops: opsOfTree(tree) }),
      () => document.change('remember', { numbering_bgcolor: color }),
      () => document.change('setaitone', { tone: pick(['casual', 'friendly']) }),
    ])();
  };
  const ofStoryboard = () => {
    const storyboard = find<QZ_StoryBoard_ID>('StoryBoard');
    const { scenes, settings } = storyboard.document ?? {};
    const [frames, characters] = [scenes?.[0].frames ?? [], settings?.storyboardSettings.characters ?? []];
    // Only the first scene is used.
    const frame = pick(frames);
    const [frameId, list] = [frame?.id ?? '', 'characters'] as const;
    // The comment to delete is the first one on the frame, or '' if it has none, and by repeats
    // the authorEmail that addcomment writes, so the two must be changed together.
    pick([
      () => storyboard.change('addframe'),
      () => storyboard.change('addframes', { frames: [{ title }], after: frameId }),
      () => storyboard.change('addframe', { frame: { title } }),
      () => storyboard.change('moveframe', drop(frames)),
      () => storyboard.change('moveframe', drop(frames)),
      () =>
        storyboard.change('updateframe', { frameId, frame: pick([{ title }, { description: title }, { characterId: oneOf(characters) }]) }),
      () => storyboard.change('setframefield', { frameId, fieldId: pick(['shotSize', 'location']), value: title }),
      () => storyboard.change('addcomment', { list: 'frames', id: frameId, comment: { text: title, authorEmail: 'ada@example.com' } }),
      () =>
        storyboard.change('deletecomment', {
          list: 'frames',
          id: frameId,
          commentId: frame?.comments?.[0]?.id ?? '',
          by: 'ada@example.com',
        }),
      () => storyboard.change('deleteframe', { frameId }),
      () => storyboard.change('addentry', { list }),
      () => storyboard.change('moveentry', { ...drop(characters), listId: list }),
      () => storyboard.change('addfield', { name: title, type: 'text' }),
      () => storyboard.change('setframenumber', { prefix: title }),
    ])();
  };
  const ofVideo = () => {
    const video = find<QZ_VideoMaker_ID>('VideoMaker');
    const { pages = [] } = video.document ?? {};
    // The page is drawn from the whole video but the element only from the current page, so scene
    // edits can reach pages that element edits do not.
    const [id, elementId] = [oneOf(pages), oneOf(video.page?.els)];
    const size = () => video.change('resizePage', { w: 1080, h: pick([1080, 1920]) });
    // Without pages there is no scene or element to edit, so setting the size is the only step
    // taken.
    if (pages.length === 0) {
      size();
      return;
    }
    pick([
      () => (pages.length < 6 ? video.addPage(next(2) === 0) : video.deletePage()),
      () => video.changeVideo('moveScene', { id, by: pick([-1, 1]) }),
      () => video.changeVideo('setScene', { id, dur: 1 + next(9) }),
      () =>
        video.changeVideo('setScene', {
          id,
          ...pick([{ trans: { fx: pick(['flash', 'fade', 'none']) } }, { cam: { fx: 'pan-left' } }, { vo: { text: title } }]),
        }),
      () => video.change('addEls', { els: [{ type: 'text', text: title, x: next(800), y: next(800) }] }),
      () => video.change('applyProp', { ids: [elementId], key: 'color', value: color }),
      () => video.changeVideo('autoAnimate', {}),
      () => next(3) === 0 && size(),
    ])();
  };
  // Both methods are called detached from their class, so they must not depend on this.
  const goBack = () => pick([QZ_ChangeManager.execUndo, QZ_ChangeManager.execRedo])();
  // A function listed twice fills two of the 26 places, so with an even pick the storyboard comes
  // up in 2 of 26 calls and the kanban in 1. Undo and redo share the last place.
  pick([
    ofKanban,
    ofSwimlane,
    ofCalendar,
    ofGantt,
    ofTimeline,
    ofStoryboard,
    ofStoryboard,
    ofTree,
    ofMindMap,
    ofMindMap,
    ofGraph,
    ofWireframe,
    ofWireframe,
    ofSpreadsheet,
    ofMap,
    ofRegions,
    ofStrategy,
    ofJourney,
    ofDocument,
    ofDocument,
    ofTable,
    ofTable,
    ofSimulator,
    ofVideo,
    ofVideo,
    goBack,
  ])();
}
