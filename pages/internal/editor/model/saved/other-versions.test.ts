/*
 * Runs handwritten stored texts through a test editor, as opened pages, pasted copies and a whole
 * project, and checks both what the model then holds and what it writes. The first tests share one
 * page, built from the constants below: a rectangle and a line, two nested groups and a link.
 * Expected texts are compared verbatim, so the order of attributes and the quotes in these
 * constants matter.
 */
import { expect, test } from 'vitest';
import { openTestEditor } from '../../testing/openTestEditor.ts';
import { writeCopy } from './copy-document.ts';

// The texts here are written by hand, as other versions store them: none may come from our own writer.

const properties = [
  '<property name="text" type="String">Fish &amp; chips</property>',
  '<property name="fontType" type="String">architectsdaughter</property>',
  '<property name="isGoogleFontUsed" type="Boolean">false</property>',
  '<property name="fontSize" type="Number">18</property>',
  '<property name="fillColors" type="Array"><array type="String"><val>#FF0000</val><val>#0000FF</val></array></property>',
  '<property name="borderWidth" type="Array"><array type="uint"><val>2</val><val>2</val><val>4</val><val>2</val><val>2</val></array></property>',
  '<property name="linkArray" type="Object"><obj><prop name="0" type="String">onclick:--:page:--:two</prop></obj></property>',
  '<property name="rows" type="Array"><array type="Object"><obj><prop name="n" type="Number">1</prop></obj><obj></obj></array></property>',
];
/**
 * The fraction in `y` shows that moving a copy adds in decimal digits: 50.1 becomes 60.1.
 */
const rectangle =
  '<component type="QZ_Rectangle2" eid="a" cid="ca" x="100" y="50.1" w="80" h="40" angle="15" locked="true" groupid="inner">';
const line =
  '<component type="QZ_Line" eid="l" cid="cl" x="0" y="0" w="40" h="40" startX="0" startY="0" endX="40" endY="40" angle="0" locked="false" groupid="">';
/**
 * `inner` lies in `outer`, which is a symbol. Only the first text comes back unchanged, as the
 * link adds an action to `outer`.
 */
const groups = [
  `<qzgroup id="inner" name="A &amp; B" primary="true" interactJson='{&quot;on&quot;:1}' size="true" parent="outer"></qzgroup>`,
  '<qzgroup id="outer" symbol="true" symbolid="s" parent=""></qzgroup>',
  `<linkedGroups><linkgid group='outer'>onclick:--:web:--:https://example.com</linkgid></linkedGroups>`,
];
const pageStart =
  '<component type="Page" eid="one" w="800" h="600" overrideBackground="true" backgroundColor="#EEEEEE" autoresize="false" folder="false" navhide="false" masterpage="">';
/**
 * The groups stand before the children here, while `writePage` puts them behind. That is why the
 * test looks for parts and does not compare the whole text.
 */
const page = `${pageStart}<settings></settings>${groups.join('')}<children>${rectangle}<settings>${properties.join('')}</settings></component>${line}<settings></settings></component></children></component>`;

// The second row has lost the capitals of its attribute names, such as `startX`, and its single
// quotes. Both rows must still be written in the first form.
test.each([
  ['as it was written', page],
  ['after it was parsed as HTML', new DOMParser().parseFromString(page, 'text/html').body.innerHTML],
])('a page is read, drawn and written back alike, %s', async (_how, text) => {
  const opened = (await openTestEditor({ one: text })).pageOf('one');
  const component = opened.getComponentByCID('ca');
  component?.renderNow();
  // Styles of all elements inside are collected, since the test does not depend on which of them
  // carries the font or the border.
  const styles = [...(component?.element.querySelectorAll('*') ?? [])].map((element) => getComputedStyle(element));
  expect(component?.element.textContent.trim()).toBe('Fish & chips');
  expect(styles.map(({ fontFamily, fontSize }) => `${fontSize} ${fontFamily}`)).toContain('18px "Architects Daughter", sans-serif');
  // The first fill colour, #FF0000, is the one drawn, and the third border width, 4, belongs to
  // the right side.
  expect(styles.map(({ backgroundColor, borderRightWidth }) => `${backgroundColor} ${borderRightWidth}`)).toContain('rgb(255, 0, 0) 4px');
  expect(opened.groupManager.parentsOf('inner').map(({ symbolid }) => symbolid)).toEqual(['s']);
  const written = opened.formXML();
  // The second group is left out here and has its own pattern below.
  for (const part of [pageStart, rectangle, line, ...properties, groups[0]]) expect(written).toContain(part);
  // The old link of a group has become its action.
  expect(written).toMatch(/<qzgroup id="outer" interactJson='[^']*https:\/\/example\.com[^']*' symbol="true" symbolid="s" parent="">/);
});

test('a copy lies beside its components, is as large as their frames, and names no group that it does not hold', async () => {
  const opened = (await openTestEditor({ one: page })).pageOf('one');
  const all = writeCopy(opened.childComponents.data, opened);
  // By 10 to x and y, and by twice the frame margin of 5 to the size: 100 becomes 110, 80 becomes
  // 90 and 40 becomes 50. The group is not among the copied items, so `groupid` is empty.
  expect(all).toContain('cid="ca" x="110" y="60.1" w="90" h="50" angle="15" locked="true" groupid=""');
  // A line's ends move by 10 as well: 0 to 10 and 40 to 50.
  expect(all).toContain('startX="10" startY="10" endX="50" endY="50"');
  const inner = opened.groupManager.getGroupByID('inner');
  // With the group itself copied, its component keeps `groupid`, but the group names no parent,
  // because `outer` is not in the copy.
  expect(writeCopy(inner ? [inner] : [], opened)).toMatch(
    /groupid="inner".*<qzGroupList><qzgroup id="inner"[^>]* parent=""><\/qzgroup><\/qzGroupList>/,
  );
});

// `by` is what remains of the offset after pasting: nothing in place, otherwise 10.
test.each([
  [false, 10],
  [true, 0],
])('a copy of the whiteboard comes to an empty page beside where it lay, or there, in place: %s', async (inPlace, by) => {
  const { editor, pageOf } = await openTestEditor({ one: '' });
  // Stored as a copy holds it: taking off the offset gives x 100, y 50.1, width 80 and height 40.
  const copied =
    '<component type="QZ_Rectangle2" eid="a" cid="ca" x="110" y="60.1" w="90" h="50" angle="0" groupid="g"><settings></settings></component>';
  const text = `<mindcovecopy>${copied}<qzGroupList><qzgroup id="g" name="Card" parent=""></qzgroup></qzGroupList></mindcovecopy>`;
  await editor.editManager.pasteComponent(inPlace, text);
  // The box of the group shows that its component came with it. `closeTo` allows for binary
  // rounding in sums such as 50.1 + 10.
  expect(pageOf('one').groupManager.groups.map(({ groupname, box }) => ({ groupname, ...box }))).toMatchObject([
    { groupname: 'Card', x: 100 + by, y: expect.closeTo(50.1 + by), width: 80, height: expect.closeTo(40) },
  ]);
});

test('the way points of a copied arrow lie twice as far off, and come back where they were', async () => {
  // `by` moves only the ends; the way points are given apart, because their offset is 20 and not
  // 10.
  const arrow = (by: number, points: string) =>
    `<component type="QZ_ArrowPath" eid="p" cid="p" startX="${by}" startY="${by}" endX="${by + 50}" endY="${by}"><settings><property name="wayPoints" type="String">${points}</property></settings></component>`;
  const { editor, pageOf } = await openTestEditor({ one: '' });
  await editor.editManager.pasteComponent(
    true,
    `<latticocopy>${arrow(10, '[{"x":20,"y":20},{"x":45.1,"y":-5},{"x":70,"y":20}]')}</latticocopy>`,
  );
  const pasted = pageOf('one').childComponents.data;
  // The ends lose 10, so 60 becomes 50, while the way points lose 20: 45.1 becomes 25.1 and -5
  // becomes -25.
  expect(pasted).toMatchObject([{ ecoordinates: { startX: 0, endX: 50 }, wayPoints: '[{"x":0,"y":0},{"x":25.1,"y":-25},{"x":50,"y":0}]' }]);
  // Copying again adds the 20 back and must give the points that were pasted. The quotes of the
  // JSON are escaped in the copy, so they are taken out before comparing.
  expect(writeCopy(pasted, pageOf('one')).replaceAll('&quot;', '')).toContain('[{x:20,y:20},{x:45.1,y:-5},{x:70,y:20}]');
});

test('a project is read whatever its root, settings and pages are called, and what others own in it stays', async () => {
  // Sections that must survive reading and writing, with quotes and spaces that the written form
  // will not keep.
  const sections = [
    `<pageCommon snapToGrid='true' snapToComponents='false' snapPos='5' backgroundColor='#FFFFFF'></pageCommon>`,
    '<qzfontcollection selectedfonttab="Used"><qzfont fontFamily="Oswald" isGoogleFont="true" iscustomfont="false" variants="300,700" ></qzfont></qzfontcollection>',
    '<favourite-colors><color id="1" hexcode="#123456" title="Ink" sortorder="0"></color></favourite-colors>',
  ];
  // The folder `flows` has no stored page of its own, and `PAGENAME` stands for a name in other
  // capitals.
  const { editor } = await openTestEditor(
    { one: page },
    `<wireframe><editor><mode>flow</mode><fidelity>sketch</fidelity><property name="arrowThickness"> 3 </property></editor><sitemap>
      <entry eid="flows" pageName="Flows" folder="true"/><entry eid="one" PAGENAME="Start &amp; end" parentPage="flows" navHide="true"/>
    </sitemap>${sections.join('')}</wireframe>`,
  );
  // The thickness is stored as " 3 " and must arrive as the number 3.
  expect([editor.CONNECTOR_MODE, editor.fidelityType, editor.lastConnectionProperties.arrowThickness]).toEqual([true, 'sketch', 3]);
  expect([editor.page?.pageName, editor.page?.parentPage]).toEqual(['Start & end', 'flows']);
  const written = editor.getProjectXML();
  // Names come back in their usual capitals, and each section differs only in its double quotes
  // and the dropped space before `>`.
  for (const part of [
    '<mode>flow</mode><fidelity>sketch</fidelity>',
    '<property name="arrowThickness">3</property>',
    'eid="flows" pageName="Flows" folder="true"',
    'eid="one" pageName="Start &amp; end" parentPage="flows" navHide="true"',
    ...sections.map((section) => section.replaceAll("'", '"').replace('" >', '">')),
  ]) {
    expect(written).toContain(part);
  }
});
