import type { Page } from 'playwright';
import { expect, test } from 'vitest';
import type { QZ_ProjectManager } from '#contract/managers/QZ_ProjectManager.ts';
import { encodeDocument } from '#contract/powerups/document.ts';
import { makeProject, openProject } from './harness/open-project.ts';
import { openStranger } from './harness/open-stranger.ts';
import { ScreenReader } from './harness/ScreenReader.ts';
import { shareApplication } from './harness/share-application.ts';

/** A key as Playwright names it or a text in quotes, and what is read then. A name with "…" is come to by as many presses as that takes. */
type Step = readonly [key: string, read: string, said?: string];

const cards = [
  { id: 'a', title: 'Write', startDate: '2027-03-01', endDate: '2027-03-05' },
  { id: 'b', title: 'Print' },
];
const lists = encodeDocument({ columns: ['To do', 'Doing'].map((id, at) => ({ id, title: id, cards: at ? [] : cards })), settings: {} });
const nodeData = { id: 'r', name: 'Ada', root: true, children: [{ id: 'g', name: 'Grace', children: [] }] };
const journey = {
  stageName: 'Steps',
  stages: [{ id: 's', stage: 'Buy' }],
  sections: [{ id: 't', name: 'Feels', type: 'text', items: { s: { content: 'Lost' } } }],
};
const els = [
  { id: 'e', type: 'text', text: 'Open on Sunday', x: 20, y: 20, w: 300, size: 30 },
  { id: 'f', type: 'shape', shape: 'rect', x: 20, y: 100, w: 50, h: 50 },
];
const today = new Date(new Date().setHours(12, 0, 0, 0));
const frames = cards.map(({ id, title }) => ({ id, title }));

const kinds: readonly (readonly [type: string, property: string, data: string, ...steps: Step[]])[] = [
  [
    'QZ_Spreadsheet_ID',
    'spreadsheetData',
    encodeDocument({ data: { B1: 'Amount', B4: '12' }, rows: 10, cols: 8 }),
    ['ArrowRight', 'B1, Amount | cell'],
    ['Control+ArrowDown', 'B10, empty, Amount | cell'],
    ['PageUp', 'B1, Amount | cell'],
    ['ArrowDown', 'B2, empty, Amount | cell'],
    ['ArrowDown', 'B3, empty, Amount | cell'],
    ['ArrowDown', 'B4, 12, Amount | cell'],
    ['"7', 'Cell B4, Amount | textbox'],
    ['Escape', 'B4, 12, Amount | cell'],
    ['Delete', 'B4, empty, Amount | cell'],
    ['Control+z', 'B4, 12, Amount | cell', 'Undone'],
    ['Shift+ArrowDown', 'B4 to B5, 2 cells, at B5 | selection'],
    ['Control+Space', 'Row 5 | selection'],
  ],
  [
    'QZ_BoardTable_ID',
    '',
    '',
    ['ArrowDown', 'empty, Name, row 1 | cell'],
    ['"Milk', 'Cell Name, row 1 | textbox'],
    ['Enter', 'empty, Name, row 2 | cell'],
    ['ArrowUp', 'Milk, Name, row 1 | cell'],
    ['Control+Space', 'row 1, Milk | row'],
    ['Alt+ArrowDown', 'row 2, Milk | row', 'Row moved to 2 of 3'],
  ],
  [
    'QZ_AdvancedDataGrid',
    '',
    '',
    ['ArrowDown', 'Ada Moreno, Name, row 2, column 1 | cell'],
    ['Alt+ArrowDown', 'Ada Moreno, Name, row 3, column 1 | cell'],
  ],
  [
    'QZ_Calendar_ID',
    'calendarData',
    encodeDocument({ events: [{ id: 'a', title: 'Stand-up', start: today.toISOString(), allDay: true }], settings: {} }),
    ['Tab…', `Stand-up | button | ${today.toLocaleDateString('en-US', { weekday: 'long', month: 'long', day: 'numeric' })}`],
  ],
  [
    'QZ_MindMap_ID',
    '',
    '',
    ['ArrowDown', 'Central topic, 3 below | topic'],
    ['Space', 'Central topic, 3 below, folded | topic'],
    ['Space', 'Central topic, 3 below | topic'],
    ['ArrowRight', 'Topic 2, 2 of 3 under Central topic | topic'],
    ['Tab', 'Topic | textbox'],
    ['"Tea', 'Topic | textbox'],
    ['Enter', 'Tea, 1 of 1 under Topic 2 | topic'],
  ],
  [
    'QZ_TreeDiagram_ID',
    'treeData',
    encodeURIComponent(JSON.stringify({ treeData: { nodeData, theme: 'default' } })),
    ['ArrowDown', 'Ada, 1 below | topic'],
    ['ArrowDown', 'Grace, 1 of 1 under Ada | topic'],
  ],
  [
    'QZ_KnowledgeGraph_ID',
    '',
    '',
    ['ArrowDown', 'Main topic, weight 5, linked with Another topic, One more | topic'],
    ['ArrowRight', 'Another topic, weight 3, linked with Main topic | topic'],
  ],
  [
    'QZ_Swimlane_ID',
    '',
    '',
    ['ArrowDown', 'Swim lane, 1 of 3 | lane'],
    ['ArrowDown', 'Swim lane, 2 of 3 | lane'],
    ['Alt+ArrowUp', 'Swim lane, 1 of 3 | lane'],
  ],
  [
    'QZ_CustomerJourney_ID',
    'cjmtext',
    JSON.stringify(journey).replaceAll('"', '&quot;'),
    ['Tab', 'Steps | columnheader'],
    ['Tab…', 'Feels | rowheader'],
    ['Tab', 'Feels, Buy | cell | Lost'],
  ],
  [
    'QZ_Kanban_ID',
    'kanbanData',
    lists,
    ['Tab…', 'Write | article | To do'],
    ['Alt+ArrowRight', 'Write | article | Doing', 'Moved to “Doing”, 1 of 1'],
    ['Alt+ArrowLeft', 'Write | article | To do', 'Moved to “To do”, 1 of 2'],
  ],
  [
    'QZ_GanttChart_ID',
    'ganttData',
    lists,
    ['Tab…', 'Write | article | Mar 1 to Mar 5'],
    ['Alt+ArrowDown', 'Write | article | Mar 1 to Mar 5', 'Moved to “To do”, 2 of 2'],
  ],
  [
    'QZ_Timeline_ID',
    'timelineData',
    encodeDocument({ events: [{ id: 'a', title: 'Start', date: '2027-03-01' }], settings: {} }),
    ['Tab…', 'Start | article | March 1, 2027'],
  ],
  [
    'QZ_StoryBoard_ID',
    'storyboardData',
    encodeDocument({ scenes: [{ id: 's', isDefault: true, frames }], settings: {} }),
    ['Tab…', '1: Write | article'],
    ['Alt+ArrowRight', '2: Write | article', 'Moved to 2 of 2'],
    ['ArrowLeft', '1: Print | article'],
  ],
  [
    'QZ_Design_ID',
    'designData',
    encodeDocument({ version: 1, page: 0, pages: [{ id: 'p', w: 400, h: 300, els }] }),
    ['Alt+ArrowRight', 'Open on Sunday | Text'],
    ['Alt+ArrowRight', 'Rectangle | element'],
    ['Alt+Shift+ArrowLeft', '2 selected: Rectangle, Open on Sunday | selection'],
    ['Alt+Shift+ArrowRight', 'Rectangle | element'],
    ['Control+a', '2 selected: Open on Sunday, Rectangle | selection'],
  ],
  [
    'QZ_FloorPlan_ID',
    'floorPlanData',
    encodeDocument({ rooms: [{ id: 'a', label: 'Bedroom', type: 'bedroom', x: 6, y: 4, w: 7, h: 6 }] }),
    ['Alt+ArrowRight', 'Bedroom | element'],
    ['ArrowRight', 'Bedroom | element', 'Moved to'],
  ],
  [
    'QZ_Wireframe_ID',
    'wireframeData',
    encodeDocument({
      version: 1,
      device: 'phone',
      nodes: [{ id: 'a', type: 'button', x: 20, y: 20, w: 100, h: 40, props: { text: 'Pay' } }],
    }),
    ['Alt+ArrowRight', 'Pay | Button'],
    ['Control+d', 'Pay | Button', 'Duplicated Pay'],
  ],
  ['QZ_Document_ID', '', '', ['"/he', 'Heading 1 # | option'], ['ArrowDown', 'Heading 2 ## | option'], ['Enter', 'Document | textbox']],
];

const cases = kinds.map(([type, property, data, ...steps]) => ({ type, property, data, steps }));

test.each(cases)('in a $type each key lets one hear what is selected', async ({ type, property, data, steps }) => {
  const stored = property && `<property name="${property}" type="String">${data}</property>`;
  const component = `<component type="${type}" eid="k" cid="k" x="40" y="40" w="600" h="400"><settings>${stored}</settings></component>`;
  const { editor } = await openProject(await shareApplication({ settings: { QZ_AI: 'off' } }), [component], 'mindcove');
  const reader = await ScreenReader.of(editor);
  await editor.keyboard.press('Alt+ArrowRight');
  await expect.poll(() => reader.focus()).toMatch(/element$/);
  await editor.keyboard.press('Enter');
  await expect.poll(() => reader.focus()).not.toMatch(/element$/);
  await work(editor, reader, steps);
});

test('a retrospective is held by keys and by what a screen reader reads alone', async () => {
  const { editor } = await openProject(await shareApplication({ settings: { QZ_AI: 'off' } }), [], 'mindcove');
  const add = (words: string, name: string, ...then: Step[]): Step[] => [
    ['Control+2', 'Search components | searchbox'],
    [`"${words}`, 'Search components | searchbox'],
    ['ArrowDown', `${name} | button`],
    ...then,
  ];
  const page =
    'Page | application | Alt with the right or left arrow selects the next element, Enter opens it, and Tab goes on to its properties.';
  await work(editor, await ScreenReader.of(editor), [
    ...add('section', 'Section', ['Enter', 'Section | element'], ['Enter', 'Text | textbox']),
    ['"Went well', 'Text | textbox'],
    ['Escape', 'Went well | Section'],
    ['Escape', page],
    ...add('sticky note', 'Note', ['Enter', 'Text | textbox']),
    ['"Good team', 'Text | textbox'],
    ['Escape', 'Good team | Note'],
    ['Control+x', page, 'Cut Good team'],
    ['Alt+ArrowRight', 'Went well | Section'],
    ['Control+v', 'Good team, in Went well | Note', 'Pasted Good team'],
    ['Shift+ArrowRight', 'Good team, in Went well | Note', 'Moved to'],
    ['Control+d', 'Good team, in Went well | Note', 'Duplicated Good team'],
    ['Control+b', 'Good team, in Went well | Note', 'Bold on'],
    ['Alt+Shift+ArrowLeft', '2 selected: Good team, Good team | selection'],
    ['Control+g', 'Good team, Good team, in Went well | Group', 'Grouped'],
    ['Control+z', '2 selected: Good team, Good team | selection', 'Undone'],
    ['Escape', page],
    ['Alt+ArrowLeft', 'Good team, in Went well | Note'],
    ['Escape', page],
    ['c', page, 'Click where the pin should go, or press Enter'],
    ['Enter', 'Add a comment, @ to mention | textbox'],
    ['"I agree', 'Add a comment, @ to mention | textbox'],
    ['Enter', 'Reply, @ to mention | textbox'],
    ['Escape', page],
    ['Alt+ArrowLeft', 'I agree, on Good team | Comment'],
    ['Escape', page],
    // What was selected before takes what comes next, until one has stepped out of it.
    ['Alt+ArrowRight', 'Went well | Section'],
    ['Control+2', 'Search components | searchbox'],
    ['Escape', page],
    ['Escape', page],
    ...add('upvote', 'Upvote ideas', ['Enter', 'Ideas | Upvote ideas'], ['Enter', 'Text | textbox']),
    ['Tab', 'Add an idea | textbox'],
    ['"More tests', 'Add an idea | textbox'],
    ['Enter', 'Add an idea | textbox'],
    ['Tab', 'Upvote More tests | button'],
    ['Space', 'Upvote More tests | button | pressed'],
    ['Escape', 'Ideas, votes: More tests 1 | Upvote ideas'],
    ['Delete', page, 'Deleted Ideas'],
    ['Control+z', 'Ideas, votes: More tests 1 | Upvote ideas', 'Undone'],
  ]);
});

test('a visitor ticks boxes and reads what lies in power-ups by keys, and comes out again', async () => {
  const app = await shareApplication();
  const data = encodeDocument({ data: { A1: 'Amount', A2: '12' }, rows: 10, cols: 8 });
  const component = (type: string, y: number, height: number, property = '') =>
    `<component type="${type}" eid="${type}" cid="${type}" x="40" y="${y}" w="600" h="${height}"><settings>${property}</settings></component>`;
  const { user, project } = await makeProject(app, [
    component('QZ_CheckBox2', 0, 30, '<property name="text" type="String">Send news</property>'),
    component('QZ_Spreadsheet_ID', 40, 300, `<property name="spreadsheetData" type="String">${data}</property>`),
    component('QZ_Calendar_ID', 400, 400),
  ]);
  const { id } = project;
  const projects = (await app.service()).manager<QZ_ProjectManager>('QZ_ProjectManager', user);
  await projects.updateProjectPublic(user, { id, share: true }, null);
  const stranger = await openStranger();
  await stranger.goto(`${await app.serviceUrl()}view/${id}`);
  await stranger.waitForFunction(() => globalThis.qz_main?.editorController?.pageloaded);
  await work(stranger, await ScreenReader.of(stranger), [
    ['Tab…', 'Send news | checkbox | checked'],
    ['Space', 'Send news | checkbox'],
    ['Tab', 'Spreadsheet | button'],
    ['Enter', 'Spreadsheet | application'],
    ['ArrowDown', 'A1, Amount | cell'],
    ['ArrowDown', 'A2, 12, Amount | cell'],
    ['Escape', 'Spreadsheet | button'],
    ['Tab', 'Event calendar | button'],
    ['Enter', 'Event calendar | application'],
    ['Tab', 'Previous | button'],
    ['Escape', 'Event calendar | button'],
  ]);
});

async function work(editor: Page, reader: ScreenReader, steps: readonly Step[]): Promise<void> {
  for (const [key, read, said] of steps) {
    const isRepeated = key.endsWith('…');
    if (key.startsWith('"')) await editor.keyboard.type(key.slice(1));
    else await editor.keyboard.press(key.replace('…', ''));
    for (let presses = 1; isRepeated && presses < 30 && (await reader.focus()) !== read; presses++)
      await editor.keyboard.press(key.replace('…', ''));
    await expect.poll(() => reader.focus(), { message: `after ${key}` }).toBe(read);
    if (said) await expect.poll(() => reader.said(), { message: `after ${key}` }).toContain(said);
  }
}
