import type { Page } from 'playwright';
import { afterAll, expect, onTestFinished, test } from 'vitest';
import type { QZ_ConnectorPath } from '#editor/components/paths/QZ_ConnectorPath.ts';
import { pageXML } from '../harness/open-project.ts';
import { Stage } from './Stage.ts';
import { Windows } from './Windows.ts';

const stage = await Stage.build();
afterAll(() => stage.close());

const box = (id: string, x: number) =>
  `<component type="QZ_Rectangle2" eid="${id}" cid="${id}" x="${x}" y="100" w="100" h="80"><settings></settings></component>`;
const end = (name: string, compid: string, side: string) =>
  `<property name="${name}" type="Object"><obj><prop name="compid" type="String">${compid}</prop><prop name="GROUP" type="Boolean">false</prop><prop name="side" type="String">${side}</prop></obj></property>`;
const connector = `<component type="QZ_ConnectorPath" eid="c" cid="c" startX="200" startY="140" endX="400" endY="140"><settings>${end('startComp', 'a', 'right')}${end('endComp', 'b', 'left')}</settings></component>`;

const endsIn = (page: Page) =>
  page.evaluate(() => JSON.stringify((hands.main.editorController.getComponentByCId('c') as QZ_ConnectorPath | undefined)?.points));

test.each(['first', 'last'])(
  'the free end of a connector lies at one place when one deletes a shape that another moves, who is %s',
  async (order) => {
    const windows = await Windows.start(stage);
    onTestFinished(() => windows.end());
    const { projects, project, user } = windows;
    await projects.savePage(user, {
      eid: 'first',
      name: 'First',
      projectid: project.id,
      data: pageXML([box('a', 100), box('b', 400), connector]),
    });
    const ada = await windows.open(1);
    await windows.openForEditors(['grace', 'lin']);
    const [, grace, lin] = windows.pages as [Page, Page, Page];
    await windows.quiet();
    for (const page of [ada, grace]) await page.evaluate(() => void Object.assign(hands.main.rtc ?? {}, { isInStep: false }));
    await ada.evaluate(() => hands.removeShape('b'));
    await grace.evaluate(() => hands.moveShape('b', 60));
    const goOn = (page: Page) =>
      page.evaluate(() => Object.assign(hands.main.rtc ?? {}, { isInStep: true }).isInStep && hands.main.rtc?.sendOwn());
    for (const page of order === 'first' ? [grace, ada] : [ada, grace]) {
      await goOn(page);
      await expect.poll(() => page.evaluate(() => hands.main.rtc?.own.size)).toBe(0);
    }
    await windows.quiet();
    const ends = await Promise.all([ada, grace, lin].map(endsIn));
    expect(new Set(ends).size).toBe(1);
    await expect.poll(() => windows.differences(() => [])).toEqual([]);
  },
);
