import '../../../../styles/index.css';
import { beforeEach, expect, test } from 'vitest';
import type { Diagram } from '../../../../../contract/diagram.ts';
import type { QZ_DiagramFrame } from '../../components/sections/QZ_DiagramFrame.ts';
import { QZ_ChangeManager } from '../../model/QZ_ChangeManager.ts';
import { openTestEditor } from '../../testing/openTestEditor.ts';
import { aiTools } from '../ai-tools.ts';

beforeEach(() => document.body.replaceChildren());

const emptyPage = '<component type="Page" w="800" h="600"><settings></settings><children></children></component>';
const links = (text: string) =>
  text.split(' ').map((way) => {
    const [from = '', to = '', label = ''] = way.split(/[>:]/);
    return { from, to, text: label };
  });
const refund: Diagram = {
  ...{ title: 'Refund', diagramType: 'flowchart' },
  nodeDataArray: ['Ask', 'Allowed?', 'Pay', 'Refuse'].map((text, index) => ({ key: String(index + 1), text })),
  linkDataArray: links('1>2 2>3:Yes 2>4:No'),
};

async function open() {
  const { editor, pageOf } = await openTestEditor({ one: emptyPage });
  const page = pageOf('one');
  const tools = await aiTools(editor);
  const draw = async (diagram: unknown, frame?: string) => {
    const data = { generateddiagram: JSON.stringify(diagram), frame };
    const [filled] = await tools.showResults({ aitype: 'genflow', data });
    return filled as QZ_DiagramFrame;
  };
  const named = (text: string) => page.childComponents.data.find((component) => Reflect.get(component, 'text') === text);
  return { editor, page, draw, named };
}

test('a diagram is read back from its frame, so a change keeps what was done by hand, and undo takes back each in one step', async () => {
  const { page, draw, named } = await open();
  const frame = await draw(refund);
  expect(frame).toMatchObject({ text: 'Refund', designType: 'flow' });
  expect([page.childComponents.size(), page.undo.length, frame.children.length]).toEqual([8, 1, 4]);
  const pay = named('Pay');
  QZ_ChangeManager.edit([pay], () => Object.assign(pay ?? {}, { text: '<b>Pay at once</b>', fontColor: '#ff0000' }));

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
  const linkDataArray = [...(present?.linkDataArray ?? []), { from: keyOf('Pay at once'), to: 'new', text: '' }];
  const nodeDataArray = [...(present?.nodeDataArray ?? []), { key: 'new', text: 'Thank' }].filter(({ text }) => text !== 'Refuse');
  await draw({ ...present, nodeDataArray, linkDataArray }, frame.cid);
  expect([named('<b>Pay at once</b>') === pay, Reflect.get(pay ?? {}, 'fontColor'), named('Refuse'), frame.children.length]).toEqual([
    ...[true, '#ff0000', undefined, 4],
  ]);
  QZ_ChangeManager.execUndo();
  expect(page.formXML()).toBe(before);
  QZ_ChangeManager.execUndo();
  QZ_ChangeManager.execUndo();
  expect(page.childComponents.size()).toBe(0);
});
