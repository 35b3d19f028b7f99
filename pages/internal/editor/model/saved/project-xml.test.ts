/*
 * Reads a small project text into a test editor and compares what the editor and its pages then
 * hold with the expected values. The XML written from that editor is opened in a second one and
 * has to come out the same again, so reading and writing are checked against each other.
 */
import { expect, test } from 'vitest';
import { openTestEditor } from '../../testing/openTestEditor.ts';

test('a project XML is read by names in any case, and written back with all that it held', async () => {
  const { editor, pageOf } = await openTestEditor(
    {},
    `<qzproject>
      <settings origwidth="600" sizeType="custom">
        <mode>flow</mode><fidelity>sketch</fidelity>
        <property name="arrowThickness">12</property><property name="sketchy">true</property>
        <property name="arrowType"> round </property><property name="seed"></property>
      </settings>
      <page EID="a" pagename="A &amp; B" navHide="TRUE" updatedSymbols=" s1,s2 "></page>
      <page eid="b" pageName="B" parentPage="a" masterPage="a" navhide="true"></page>
      <favourite-colors><color id="1" hexcode="#112233"></color></favourite-colors>
    </qzproject>`,
  );
  const read = () => [
    editor.CONNECTOR_MODE,
    editor.fidelityType,
    editor.projectObj?.origWidth,
    editor.projectObj?.sizeType,
    ...['a', 'b'].map((eid) => {
      const { pageName, parentPage, masterPage, navHide, updatedSymbols } = pageOf(eid);
      return [pageName, parentPage, masterPage, navHide, updatedSymbols];
    }),
    { ...editor.lastConnectionProperties },
    editor.projectSections.get('favourite-colors'),
  ];
  // `navHide="TRUE"` gives false: attribute names are taken in any case, but the value has to be
  // exactly `true`. The empty `seed` stays a text, though `Number('')` would be 0.
  const expected = [
    true,
    'sketch',
    600,
    'custom',
    ['A & B', '', '', false, 's1,s2'],
    ['B', 'a', 'a', true, ''],
    { arrowThickness: 12, sketchy: true, arrowType: 'round', seed: '' },
    '<favourite-colors><color id="1" hexcode="#112233"></color></favourite-colors>',
  ];
  expect(read()).toEqual(expected);
  const again = await openTestEditor({}, editor.getProjectXML());
  expect(again.editor.getProjectXML()).toBe(editor.getProjectXML());
});
