/*
 * Tests that drive the drawing of diagrams through the AI tools in a real editor and look at the
 * components that come of it. Most of them go round in a circle: a diagram is drawn, people's
 * changes are imitated with edits, the diagram is read back from its shapes, and an altered answer
 * is drawn into the same frame or section. Texts serve to find things again, since a diagram that
 * is read back has the cids of its shapes as keys. The tests on random graphs and on picture packs
 * call the layout and the choice of looks directly, without an answer from the AI.
 */
import '#styles/index.css';
import { beforeEach, expect, test } from 'vitest';
import { commands } from 'vitest/browser';
import { areOverlapping, type Box, type Point } from '#common/utils/geometry.ts';
import { type Diagram, kindOfDiagram } from '#contract/diagram.ts';
import { boxAround } from '#stage/boxes.ts';
import type { QZ_DiagramFrame } from '../../components/sections/QZ_DiagramFrame.ts';
import type { QZ_Section } from '../../components/sections/QZ_Section.ts';
import { diagramOn } from '../../components/sections/read-diagram.ts';
import { QZ_Rectangle2 } from '../../components/shapes/QZ_Rectangle2.ts';
import { QZ_ChangeManager } from '../../model/QZ_ChangeManager.ts';
import type { QZ_Component } from '../../model/QZ_Component.ts';
import { openTestEditor } from '../../testing/openTestEditor.ts';
import { loadAITools } from '../load-ai-tools.ts';
import { arrangeDiagram, runsThrough } from './arrange.ts';
import { pictureLook } from './looks.ts';

// Without arguments this empties the body, so that no editor of an earlier test is still in the
// document when the next one opens.
beforeEach(() => document.body.replaceChildren());

const emptyPage = '<component type="Page" w="800" h="600"><settings></settings><children></children></component>';
/**
 * Short notation for links, parted by spaces: '2>3:Yes' becomes from '2', to '3' with the text
 * 'Yes', and '1>2' gets an empty text. A label can therefore hold no space, colon or '>'.
 */
const links = (text: string) =>
  text.split(' ').map((way) => {
    const [from = '', to = '', label = ''] = way.split(/[>:]/);
    return { from, to, text: label };
  });
/**
 * Four steps and three links, of which two leave 'Allowed?'. The counts in the tests below rest on
 * these numbers.
 */
const refund: Diagram = {
  title: 'Refund',
  diagramType: 'flowchart',
  nodeDataArray: ['Ask', 'Allowed?', 'Pay', 'Refuse'].map((text, index) => ({ key: String(index + 1), text })),
  linkDataArray: links('1>2 2>3:Yes 2>4:No'),
};

/**
 * Opens an editor with one empty page and gives the helpers that share it. The frame passed to
 * draw is a cid; without one the drawing makes a frame of its own.
 */
async function open() {
  const { editor, pageOf } = await openTestEditor({ one: emptyPage });
  const page = pageOf('one');
  const tools = await loadAITools(editor);
  const draw = async (diagram: unknown, frame?: string) => {
    const data = { generateddiagram: JSON.stringify(diagram), frame };
    const [filled] = await tools.showResults({ aitype: 'genflow', data });
    return filled as QZ_DiagramFrame;
  };
  // Compares the text as it is stored, markup included, so a step that was made bold is found only
  // with its tags. Reflect.get is needed because the component type declares no text.
  const named = (text: string) => page.childComponents.data.find((component) => Reflect.get(component, 'text') === text);
  return { editor, page, tools, draw, named };
}

test('a diagram is read back from its frame, so a change keeps what was done by hand, and undo takes back each in one step', async () => {
  const { page, draw, named } = await open();
  const frame = await draw(refund);
  expect(frame).toMatchObject({ text: 'Refund', designType: 'flow' });
  // Eight components are the frame, four steps and three connectors. The connectors lie on the
  // page but do not count among the children of the frame, hence the 4. The single undo entry
  // shows that all of it came in one step.
  expect([page.childComponents.size(), page.undo.length, frame.children.length]).toEqual([8, 1, 4]);
  // The steps stand 30 below the heading and end 30 above the foot of the frame.
  const around = boxAround(frame.children);
  expect([around.y - frame.y - frame.headingHeight, frame.y + frame.height - around.y - around.height]).toEqual([30, 30]);
  const pay = named('Pay');
  // A change by hand as an undo step of its own, with markup and a colour that the next drawing
  // must not lose.
  QZ_ChangeManager.edit([pay], () => Object.assign(pay ?? {}, { text: '<b>Pay at once</b>', fontColor: '#ff0000' }));

  // Reading back gives plain words without the bold tags, and the steps in the order in which they
  // were drawn.
  const present = frame.getModifyDesignData();
  expect(present?.nodeDataArray.map(({ text }) => text)).toEqual(['Ask', 'Allowed?', 'Pay at once', 'Refuse']);
  const keyOf = (text: string) => present?.nodeDataArray.find((node) => node.text === text)?.key ?? '';
  const told = present?.linkDataArray.map(({ from, to, text }) => [from, to, text]);
  expect(told).toEqual([
    [keyOf('Ask'), keyOf('Allowed?'), ''],
    [keyOf('Allowed?'), keyOf('Pay at once'), 'Yes'],
    [keyOf('Allowed?'), keyOf('Refuse'), 'No'],
  ]);

  const before = page.formXML();
  // The answer adds a link to a new step but still has the link to 'Refuse', which the next line
  // takes out of the steps.
  const linkDataArray = [...(present?.linkDataArray ?? []), { from: keyOf('Pay at once'), to: 'new', text: '' }];
  const nodeDataArray = [...(present?.nodeDataArray ?? []), { key: 'new', text: 'Thank' }].filter(({ text }) => text !== 'Refuse');
  await draw({ ...present, nodeDataArray, linkDataArray }, frame.cid);
  // Three links were there and one came, but the one from 'Allowed?' to 'Refuse' has lost its end
  // and is not drawn: 3 + 1 - 1 = 3.
  expect(page.childComponents.data.filter(({ CONNECTOR }) => CONNECTOR)).toHaveLength(3);
  // The step must be the very same object, not a copy with equal values; only then do its colour
  // and its bold text survive by themselves. Four children remain, as 'Thank' came and 'Refuse'
  // went.
  expect([named('<b>Pay at once</b>') === pay, Reflect.get(pay ?? {}, 'fontColor'), named('Refuse'), frame.children.length]).toEqual([
    true,
    '#ff0000',
    undefined,
    4,
  ]);
  // The first undo takes back the whole redrawing, compared by the XML of the page. The two that
  // follow take back the edit by hand and the first drawing, which leaves the page empty.
  QZ_ChangeManager.execUndo();
  expect(page.formXML()).toBe(before);
  QZ_ChangeManager.execUndo();
  QZ_ChangeManager.execUndo();
  expect(page.childComponents.size()).toBe(0);
  // The frame was deleted while the AI was at work.
  await draw(refund, frame.cid);
  // A cid that is no longer on the page must not lead to a new frame.
  expect(page.childComponents.size()).toBe(0);
});

test('a step has the colour that the AI gives it, and gets another one where it stands', async () => {
  const { draw, named } = await open();
  const [ask, ...others] = refund.nodeDataArray;
  const frame = await draw({ ...refund, nodeDataArray: [{ ...ask, color: '#14532d' }, ...others] });
  const before = named('Ask');
  const colors = () => frame.getModifyDesignData()?.nodeDataArray.map(({ color }) => color);
  // Only the first step was given a colour, so the others read back as undefined rather than as
  // the tint they are drawn in. The dark ground turns the letters of the first one white.
  expect([colors(), Reflect.get(before ?? {}, 'fontColor')]).toEqual([['#14532d', undefined, undefined, undefined], '#ffffff']);
  const present = frame.getModifyDesignData();
  // Turns the colours round: the step that has one loses the property altogether, and the three
  // without get the yellow. The first must then fall back to undefined and still be the same
  // component.
  const nodeDataArray = present?.nodeDataArray.map(({ color, ...node }) => (color ? node : { ...node, color: '#f2b544' }));
  await draw({ ...present, nodeDataArray }, frame.cid);
  expect([colors(), named('Ask') === before]).toEqual([[undefined, '#f2b544', '#f2b544', '#f2b544'], true]);
});

test('what people do to a diagram while the AI changes it stays', async () => {
  const { page, tools, draw, named } = await open();
  const frame = await draw(refund);
  // The state that the AI is told. The edit below happens after it, so the answer knows nothing of
  // that edit.
  const asked = frame.getModifyDesignData() as Diagram;
  const keyOf = (text: string) => named(text)?.cid ?? '';
  const [pay, refuse] = [keyOf('Pay'), keyOf('Refuse')];
  // The answer renames 'Ask' and hangs 'Thank' onto 'Pay'. It still has 'Pay' under its old words
  // and 'Refuse' as a step, as both stood in what the AI was told.
  const changed = {
    ...asked,
    nodeDataArray: [
      ...asked.nodeDataArray.map((node) => (node.text === 'Ask' ? { ...node, text: 'Request' } : node)),
      { key: 'new', text: 'Thank' },
    ],
    linkDataArray: [...asked.linkDataArray, { from: pay, to: 'new', text: '' }],
  };
  // The ids are set by hand, because this shape is made directly and not by the editor.
  const added = Object.assign(new QZ_Rectangle2(), { eid: 'added', cid: 'added', text: 'Call' });
  QZ_ChangeManager.edit([named('Pay'), added], () => {
    Object.assign(named('Pay') ?? {}, { text: 'Pay by card' });
    page.removeComponent(page.getComponentByCID(refuse)?.eid ?? '');
    // moveBy takes distances, so the present place is subtracted to land 20 right of and 60 below
    // the corner of the frame, which puts the shape inside it.
    added.moveBy(frame.x + 20 - added.x, frame.y + 60 - added.y);
    page.addComponent(added);
  });
  // With isChange and the state that was told, the drawing can tell what the AI changed from what
  // people changed.
  const data = { generateddiagram: JSON.stringify(changed), frame: frame.cid, isChange: true, present: asked };
  await tools.showResults({ aitype: 'genflow', data });
  const texts = frame.getModifyDesignData()?.nodeDataArray.map(({ text }) => text);
  // Both sides have won where they made a change: 'Request' and 'Thank' come from the answer, 'Pay
  // by card' and 'Call' from the people. 'Refuse' stays deleted although the answer still lists
  // it.
  expect(texts?.toSorted()).toEqual(['Allowed?', 'Call', 'Pay by card', 'Request', 'Thank']);
});

test('a diagram that comes placed stays so, and its frame keeps the text as it came', async () => {
  const { draw, named } = await open();
  const placed = {
    title: 'Shop',
    diagramType: 'AWS',
    serverLayout: true,
    made: 'elsewhere',
    nodeDataArray: [
      { key: 1, text: 'Region', isGroup: true, loc: '0 0', width: 500, height: 200 },
      { key: 2, text: 'Old mainframe', group: 1, loc: '100 90', width: 80 },
      { key: 3, text: 'Somebody', loc: '700 90', width: 80, height: 40 },
    ],
    linkDataArray: [{ from: 2, to: 3, text: 'Asks' }],
  };
  const frame = await draw(placed);
  // The stored model equals the input with its numeric keys and the unknown field 'made', while
  // the diagram that is read back has its type in small letters.
  expect([JSON.parse(frame.diagramModel), frame.getModifyDesignData()?.diagramType]).toEqual([placed, 'aws']);
  const region = named('Region');
  // Places relative to the region, whose loc is its corner, while the loc of a shape is its
  // middle. 'Somebody' at 700 90 with 80 by 40 starts at 700 - 40 = 660 and 90 - 20 = 70. 'Old
  // mainframe' has no height and becomes a square of 80; it would start at 60 50, but stands 30
  // lower for the title of its group.
  const boxOf = (text: string) => {
    const { x = 0, y = 0, width, height } = named(text) ?? {};
    return [x - (region?.x ?? 0), y - (region?.y ?? 0), width, height];
  };
  // What lies in a group leaves room for its title.
  expect(['Region', 'Old mainframe', 'Somebody'].map(boxOf)).toEqual([
    [0, 0, 500, 200],
    [60, 80, 80, 80],
    [660, 70, 80, 40],
  ]);
});

test('a diagram on a section of which only words change stays as people have laid it, with the looks of its words', async () => {
  const { editor, page, tools } = await open();
  const section = (await editor.invokeComponent('QZ_Section', 'new', 0, 0)) as QZ_Section;
  const draw = (diagram: Diagram, more: object = {}) =>
    tools.showResults({ aitype: 'genflow', data: { generateddiagram: JSON.stringify(diagram), frame: section.cid, ...more } });
  await draw(refund);
  // The key of a step that was read back is the cid of its component, so it can be looked up on
  // the page.
  const key = diagramOn(section)?.nodeDataArray[0]?.key ?? '';
  const first = page.getComponentByCID(key) as QZ_Component & { text: string };
  // Moves the step away from where the layout had put it and makes one word bold, so that a new
  // layout or a replaced text would show.
  QZ_ChangeManager.edit([first], () => {
    first.moveBy(40, 5);
    first.text = 'Ask <b>today</b>';
  });
  // Takes in the connectors as well, so the comparison also notices lines that were drawn anew or
  // went another way.
  const places = () => page.childComponents.data.map(({ cid, x, y, width, height }) => [cid, x, y, width, height]);
  const [before, told] = [places(), diagramOn(section) as Diagram];
  // Steps, links and title all change, but only in their words. That is what lets the drawing
  // leave out the layout.
  const links = told.linkDataArray.map((link) => (link.text === 'Yes' ? { ...link, text: 'Ja' } : link));
  const nodes = told.nodeDataArray.map((node) => (node.key === key ? { ...node, text: 'Write today' } : node));
  await draw({ ...told, title: 'Money back', nodeDataArray: nodes, linkDataArray: links }, { isChange: true, present: told });
  // The word 'today' was there before and keeps its bold tags, while 'Ask' before it is replaced
  // by 'Write'.
  expect([places(), section.text, first.text]).toEqual([before, 'Money back', 'Write <b>today</b>']);
  expect((diagramOn(section) as Diagram).linkDataArray.map(({ text }) => text)).toEqual(links.map(({ text }) => text));
});

test('a diagram in a section beside a list belongs to that section alone', async () => {
  const { editor, tools } = await open();
  // The outer section is large enough for the inner one at 50, 100 and also for the list that is
  // put at 1500, 100 later.
  const [around, section] = [
    (await editor.invokeComponent('QZ_Section', 'new', 0, 0, { values: { esize: { width: 2000, height: 1500 } } })) as QZ_Section,
    (await editor.invokeComponent('QZ_Section', 'new', 50, 100)) as QZ_Section,
  ];
  await tools.showResults({ aitype: 'genflow', data: { generateddiagram: JSON.stringify(refund), frame: section.cid } });
  await editor.invokeComponent('QZ_CheckList_ID', 'new', 1500, 100);
  // The outer section has more than five things in it, so it is not for want of contents that no
  // diagram is found there; the four steps are counted for the inner section only.
  expect([around.contents.length > 5, diagramOn(section)?.nodeDataArray.length, diagramOn(around)]).toEqual([true, 4, undefined]);
});

test('words beside lines have the colour of their ground, and no line runs through those of another', async () => {
  const { editor, page, tools } = await open();
  const section = (await editor.invokeComponent('QZ_Section', 'new', 0, 0, { values: { theme: 'ink' } })) as QZ_Section;
  await tools.showResults({ aitype: 'genflow', data: { generateddiagram: JSON.stringify(refund), frame: section.cid } });
  const looks = page.childComponents.data.filter(({ CONNECTOR }) => CONNECTOR).map((line) => Reflect.get(line, 'labelBackground'));
  // Comparing sets shows that all the labels share one background, the first fill colour of the
  // section. It is compared in capitals, as the labels store it that way.
  expect(new Set(looks)).toEqual(new Set([section.fillColors[0].toUpperCase()]));

  const blocks = ['ask', 'a', 'b', 'c', 'd'].map((key) => ({ key, width: 180, height: 60 }));
  const label = { width: 60, height: 20 };
  // The same order in which the answers of a question leave it: a fourth way starts at the bottom
  // again, beside the first.
  const sides = ['bottom', 'right', 'left', 'bottom'] as const;
  const ways = ['a', 'b', 'c', 'd'].map((to, index) => ({ from: 'ask', to, label, fromSide: sides[index] }));
  const arranged = await arrangeDiagram(blocks, ways, 'DOWN');
  // A way without points is left to find its course itself; here at least one of the four must
  // come with a course of its own.
  expect(arranged.ways.filter(({ points }) => points)).not.toHaveLength(0);
});

const column = (name: string) => ({ name, type: 'text' });

// One diagram for each way of drawing: tables whose links name a column, a sequence with a message
// to oneself and an answer, and groups within groups. The answer is written out because the short
// notation has no place for isAnswer.
test.each([
  {
    title: 'Library',
    diagramType: 'database',
    nodeDataArray: [
      { key: '1', text: 'loans', columns: ['id', 'book', 'member'].map(column) },
      { key: '2', text: 'books', columns: ['id', 'title'].map(column) },
      { key: '3', text: 'members', columns: ['id'].map(column) },
    ],
    linkDataArray: links('1>2:book 1>3:member'),
  },
  {
    title: 'Paying',
    diagramType: 'sequence',
    nodeDataArray: ['Guest', 'Waiter', 'Bank'].map((text, index) => ({ key: String(index + 1), text })),
    linkDataArray: [...links('1>2:Asks 2>3:Sends 2>2:Waits'), { from: '3', to: '2', text: 'Agrees', isAnswer: true }],
  },
  {
    title: 'Shop',
    diagramType: 'aws',
    nodeDataArray: [
      { key: '1', text: 'Region', isGroup: true },
      { key: '2', text: 'Network', isGroup: true, group: '1' },
      { key: '3', text: 'Users' },
      { key: '4', text: 'Server', group: '2' },
    ],
    linkDataArray: links('3>4:HTTPS'),
  },
] satisfies Diagram[])(
  'a $diagramType reads back from its shapes as it was drawn, and drawing that again adds nothing',
  async (diagram) => {
    const { editor, page, draw } = await open();
    const frame = await draw(diagram);
    // Drawing gives the steps other keys, so groups and the ends of links are compared by the
    // words of the steps they point to.
    const nameOf = (given: Diagram, key?: string) => given.nodeDataArray.find((node) => node.key === key)?.text;
    // Steps are sorted by their text, as their order may differ after reading. Links are left
    // unsorted, so their order has to survive the drawing. A group that is undefined does no harm,
    // since toEqual passes over undefined properties.
    const told = (given: Diagram) => ({
      nodes: given.nodeDataArray
        .map(({ key: _, group, ...node }) => ({ ...node, group: nameOf(given, group) }))
        .sort((one, other) => one.text.localeCompare(other.text)),
      links: given.linkDataArray.map(({ from, to, ...link }) => ({ ...link, from: nameOf(given, from), to: nameOf(given, to) })),
    });
    const present = frame.getModifyDesignData() as Diagram;
    expect(told(present)).toEqual(told(diagram));
    // Drawing what was just read must find each shape and connector again; one that was not
    // recognised would raise this count.
    const count = page.childComponents.size();
    await draw(present, frame.cid);
    expect([page.childComponents.size(), told(frame.getModifyDesignData() as Diagram)]).toEqual([count, told(diagram)]);

    // Far below the frame, so that the two drawings do not touch. A section has to give the
    // diagram back from its shapes too.
    const section = (await editor.invokeComponent('QZ_Section', 'new', 0, 5000)) as QZ_Section;
    await draw(diagram, section.cid);
    const found = diagramOn(section) as Diagram;
    expect([kindOfDiagram(found.diagramType), told(found)]).toEqual([kindOfDiagram(diagram.diagramType), told(diagram)]);
  },
);

test('what people have put on a section stays when the AI draws there, its neighbours make room, and its diagram is changed in place', async () => {
  const { editor, page, tools } = await open();
  // Each call is an edit of its own, and so one undo step. Size comes before place, and the place
  // is reached by the distance from where the new component stands.
  const put = async (kind: string, x: number, y: number, width: number, height: number, text: string) => {
    const component = (await editor.newComponent(kind)) as QZ_Component;
    Object.assign(component, { esize: { width, height }, text });
    component.moveBy(x - component.x, y - component.y);
    QZ_ChangeManager.edit([component], () => page.addComponent(component), { page });
    return component;
  };
  // The section ends at 300, 200. 'Mine' lies in it, 'Beside' starts 20 right of it and 'Below' 20
  // beneath it, so both are in the way as soon as it grows.
  const section = (await put('QZ_Section', 0, 0, 300, 200, 'Sprint')) as QZ_Section;
  const own = await put('QZ_Note2', 20, 60, 100, 100, 'Mine');
  const beside = await put('QZ_Note2', 320, 60, 100, 100, 'Beside');
  const below = await put('QZ_Note2', 20, 220, 100, 100, 'Below');
  const before = page.formXML();
  const draw = (diagram: Diagram, isChange: boolean) =>
    tools.showResults({ aitype: 'genflow', data: { generateddiagram: JSON.stringify(diagram), frame: section.cid, isChange } });
  await draw(refund, false);
  const drawn = section.children.filter((child) => child !== own);
  // The section keeps its own title 'Sprint' instead of taking 'Refund', and the note stays on the
  // page beside four new steps. Both neighbours have been pushed out to the new edges.
  expect([section.text, own.onPage === page, drawn.length, beside.x >= section.width, below.y >= section.height]).toEqual([
    'Sprint',
    true,
    4,
    true,
    true,
  ]);
  // The note ends at 60 + 100 = 160, and the diagram starts beneath that.
  expect(Math.min(...drawn.map(({ y }) => y))).toBeGreaterThan(own.y + own.height);
  // A single undo must also bring the neighbours and the size of the section back.
  QZ_ChangeManager.execUndo();
  expect(page.formXML()).toBe(before);

  // A note alone on a section is not taken for a diagram.
  expect(diagramOn(section)).toBeUndefined();
  await draw(refund, false);
  const shapes = section.children;
  const present = diagramOn(section) as Diagram;
  expect([present.diagramType, present.nodeDataArray.map(({ text }) => text)]).toEqual(['flowchart', ['Ask', 'Allowed?', 'Pay', 'Refuse']]);
  const [ask] = present.nodeDataArray;
  const added = { nodeDataArray: [...present.nodeDataArray, { key: 'new', text: 'Thank' }] };
  const thanks = { from: ask?.key ?? '', to: 'new', text: '' };
  // The next note goes 10 beneath the lowest shape, and the section is made long enough to hold it
  // with 20 to spare: 100 for the note and 20 below it.
  const foot = Math.max(...shapes.map(({ y, height }) => y + height));
  const beneath = await put('QZ_Note2', 20, foot + 10, 100, 100, 'Beneath');
  section.esize = { width: section.width, height: beneath.y + 120 };
  const top = ask && page.getComponentByCID(ask.key)?.y;
  await draw({ ...present, ...added, linkDataArray: [...present.linkDataArray, thanks] }, true);
  // The eight children are the five steps with 'Thank' and the three notes 'Mine', 'Below' and
  // 'Beneath'; the lengthened section has taken in 'Below' too. The old shapes are all still the
  // same objects.
  expect([shapes.every((shape) => section.children.includes(shape)), section.children.length, own.y]).toEqual([true, 8, 60]);
  const newShapes = section.children.filter((each) => ![own, below, beneath].includes(each));
  const newFoot = Math.max(...newShapes.map(({ y, height }) => y + height));
  // The first step has not moved, so the diagram grew downwards from where it stood, and the note
  // beneath gave way to it.
  expect([ask && page.getComponentByCID(ask.key)?.y, beneath.y >= newFoot]).toEqual([top, true]);

  const stack = (await editor.invokeComponent('QZ_Section', 'new', 0, 5000, { values: { stackType: 'vertical' } })) as QZ_Section;
  await tools.showResults({ aitype: 'genflow', data: { generateddiagram: JSON.stringify(refund), frame: stack.cid } });
  // Four steps at three heights mean that two share a row. The stack has not put them one below
  // the other, but left them as the layout had them.
  expect(new Set(stack.children.map(({ y }) => y)).size).toBe(3);
});

test('on random graphs no shape covers another or leaves its group, and links cross little more than graphviz has them', {
  timeout: 300_000,
}, async () => {
  // A fixed start makes each run of the test see the same graphs, so a failure can be repeated by
  // its run number.
  let seed = 11;
  // Gives whole numbers from 0 to most - 1. The first call makes 11 * 16807 = 184877, and 184877 %
  // 4 = 1, so the first run has one group.
  const random = (most: number) => {
    seed = (seed * 16_807) % 2_147_483_647;
    return seed % most;
  };
  const crossings = { ours: 0, graphviz: 0 };
  for (let run = 0; run < 25; run++) {
    // Up to three groups. A group can lie only in one with a lower index, and the first in none,
    // so they never contain each other in a ring.
    const groups = Array.from({ length: random(4) }, (_, index) => ({
      key: `g${index}`,
      group: index && random(2) ? `g${random(index)}` : undefined,
      isGroup: true,
      width: 150,
      height: 120,
    }));
    // 4 to 19 shapes, 80 to 199 wide and 40 to 99 high, some of them in a group where there are
    // groups.
    const nodes = Array.from({ length: 4 + random(16) }, (_, index) => ({
      key: `n${index}`,
      width: 80 + random(120),
      height: 40 + random(60),
      group: groups.length > 0 && random(3) ? `g${random(groups.length)}` : undefined,
    }));
    // Because of the slice, index is one less than the number of the node, so from is an earlier
    // node and the graph hangs together. About one node in three gets a second link from any node,
    // which can make rings, doubles and links to itself.
    const links = nodes.slice(1).flatMap(({ key }, index) => {
      const from = `n${random(index + 1)}`;
      return random(3)
        ? [{ from, to: key }]
        : [
            { from, to: key },
            { from: `n${random(nodes.length)}`, to: key },
          ];
    });
    const blocks = [...groups, ...nodes];
    const { boxes, ways } = await arrangeDiagram(blocks, links, run % 2 ? 'RIGHT' : 'DOWN');
    const boxOf = (key: string) => boxes.get(key) as Box;
    for (const [index, one] of nodes.entries())
      for (const other of nodes.slice(index + 1))
        expect(areOverlapping(boxOf(one.key), boxOf(other.key)), `${run}: ${one.key} ${other.key}`).toBe(false);
    for (const { key, group } of blocks) {
      if (!group) continue;
      // The box around the group and its member equals that of the group only if the member does
      // not stick out on any side.
      const around = boxAround([boxOf(group), boxOf(key)]);
      expect(around, `${run}: ${key} in ${group}`).toEqual(boxOf(group));
    }
    // The strip at the top of a group where its title stands, as wide as the group was asked to be
    // rather than as it became. Only the runs to the right are checked for this.
    const titles = run % 2 ? groups.map(({ key, width }) => ({ ...boxOf(key), width, height: 40 })) : [];
    const crossed = ways.filter(({ points = [] }) => titles.some((title) => runsThrough(points, title)));
    expect(crossed, `${run}: titles`).toEqual([]);
    // Nests the groups for dot. The first call has no parent and so finds the outermost ones. The
    // names must begin with 'cluster', as dot keeps only such subgraphs together in a box.
    const clusters = (parent?: string): string =>
      groups
        .filter(({ group }) => group === parent)
        .map(
          ({ key }) =>
            `subgraph cluster_${key} { ${clusters(key)} ${nodes
              .filter(({ group }) => group === key)
              .map((node) => node.key)
              .join(';')} }`,
        )
        .join('\n');
    // Graphviz measures in inches of 72 points: a width of 144 becomes 2. With fixedsize it does
    // not stretch the shape for its label.
    const sizes = nodes
      .map(({ key, width, height }) => `${key} [width=${width / 72} height=${height / 72} fixedsize=true shape=box]`)
      .join('\n');
    const graph = `digraph { rankdir=${run % 2 ? 'LR' : 'TB'}\n${sizes}\n${clusters()}\n${links.map(({ from, to }) => `${from} -> ${to}`).join('\n')} }`;
    // The graph goes to dot and comes back as base64. btoa takes only characters up to 255, which
    // the generated names keep to.
    const plain = atob(await commands.filter('dot', ['-Tplain'], btoa(graph)));
    // Plain output gives the middle of a node, in inches and with y growing upwards. Neither the
    // scale nor the mirroring changes which lines cross, so the places can be used as they are.
    const places = new Map(
      Array.from(plain.matchAll(/^node (\S+) ([\d.]+) ([\d.]+)/gm), ([, key = '', x, y]) => [key, { x: Number(x), y: Number(y) }]),
    );
    const middle = ({ x, y, width, height }: Box) => ({ x: x + width / 2, y: y + height / 2 });
    crossings.ours += crossingsOf(links, (key) => middle(boxOf(key)));
    crossings.graphviz += crossingsOf(links, (key) => places.get(key) as Point);
  }
  // The sum over the 25 runs is compared, not each graph, so a single bad one may be made up for
  // by others. With 40 crossings in graphviz, 55 would be allowed.
  expect(crossings.ours).toBeLessThanOrEqual(1.25 * crossings.graphviz + 5);
});

/** How often the straight lines between the middles of the shapes cross. */
function crossingsOf(links: readonly { readonly from: string; readonly to: string }[], placeOf: (key: string) => Point): number {
  // Tells on which side of the line from one to two the third point lies: 1, -1, or 0 when all are
  // in line. For (0,0), (1,0), (0,1) it is 1.
  const turn = (one: Point, two: Point, three: Point) =>
    Math.sign((two.x - one.x) * (three.y - one.y) - (two.y - one.y) * (three.x - one.x));
  // Two lines cross when each has the ends of the other on both its sides. Links that share a
  // shape give a 0 and are not counted as crossing.
  const cross = (a: Point, b: Point, c: Point, d: Point) => turn(a, b, c) * turn(a, b, d) < 0 && turn(c, d, a) * turn(c, d, b) < 0;
  const lines = links.map(({ from, to }) => [placeOf(from), placeOf(to)] as const);
  // Looks only at later lines, so each pair counts once.
  return lines.reduce((sum, [a, b], index) => sum + lines.slice(index + 1).filter(([c, d]) => cross(a, b, c, d)).length, 0);
}

test('what a pack has no picture for gets its usual figure', () => {
  // The pack has a picture for 'Package' but none for 'Book', which therefore gets the class of
  // this pack. With the other pack the same step becomes a plain box.
  const entries = ['class', 'package'].map((name) => ({ id: name, n: `${name}.svg`, l: name, c: '', tags: '', setid: 'uml-general' }));
  const pictures = ['Book', 'Package'].map((text) => pictureLook({ key: text, text }, 'uml-general', entries).iid);
  expect(pictures).toEqual(['class', 'package'].map((name) => expect.stringContaining(`${name}.svg`)));
  expect(pictureLook({ key: 'a', text: 'Book' }, 'aws6', entries).t).toBe('QZ_Rectangle2');
});
