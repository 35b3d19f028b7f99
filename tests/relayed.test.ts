/*
 * Two separately started applications open one project from a relay, and their page XML is
 * compared while they edit by turns. Both must have joined before the first edit. Each edit is
 * then awaited in both windows before the next, which fixes the order that the undo depends on. At
 * the end the page stored at the relay must match the second editor's XML and still hold the
 * handwritten properties unchanged.
 */
import type { Page } from 'playwright';
import { expect, onTestFinished, test } from 'vitest';
import type { ProjectRecord } from '#contract/records/ProjectRecord.ts';
import type { UserRecord } from '#contract/records/UserRecord.ts';
import { startRelay } from './co-editing/start-relay.ts';
import { Hand } from './harness/Hand.ts';
import { openEditor, pageXML } from './harness/open-project.ts';
import { startApplication } from './harness/start-application.ts';

// Written by hand, as other versions store it.
const properties = [
  '<property name="text" type="String">Fish &amp; chips</property>',
  '<property name="fontType" type="String">architectsdaughter</property>',
  '<property name="fillColors" type="Array"><array type="String"><val>#FFDDAA</val><val>#FFDDAA</val></array></property>',
];
const sign = `<component type="QZ_Rectangle2" eid="a" cid="a" x="100" y="100" w="160" h="60"><settings>${properties.join('')}</settings></component>`;

const xmlOf = (editor: Page) => editor.evaluate(() => qz_main.editorController?.page?.formXML());

test('two whole applications draw, undo and save together through a service that only passes messages on', async () => {
  const relay = await startRelay('<qzproject><page eid="first" pageName="First"></page></qzproject>', pageXML([sign]));
  onTestFinished(() => relay.close());
  const open = async (firstName: string) => {
    const app = await startApplication({ serviceUrl: relay.url });
    await app.page('signin');
    const user = {
      username: `${firstName.toLowerCase()}@example.com`,
      password: 'credential',
      firstName,
      lastName: '',
      company: 'company',
    };
    return openEditor(app, user as UserRecord, relay.project as unknown as ProjectRecord);
  };
  const [ada, grace] = await Promise.all([open('Ada'), open('Grace')]);
  await expect.poll(relay.joined).toBe(2);
  const expectAtBoth = async (written: RegExp) => {
    for (const editor of [ada, grace]) await expect.poll(() => xmlOf(editor)).toMatch(written);
  };

  // The drag goes 50 right and 40 down, so the rectangle at 100,100 must arrive at 150,140 in both
  // windows.
  await new Hand(ada).drag([180, 130], [230, 170], 'Alt');
  await expectAtBoth(/cid="a" x="150" y="140"/);
  await new Hand(grace).draw('c', [400, 300], [480, 380]);
  await expectAtBoth(/QZ_Circle2/);
  await ada.keyboard.press('Control+z');
  // Ada's undo takes back her own move although Grace's circle is the later edit, so the circle
  // must stay.
  await expectAtBoth(/cid="a" x="100" y="100".*QZ_Circle2/s);
  await ada.keyboard.press('Control+s');
  // Ada saves, but the stored text is compared with Grace's.
  await expect.poll(async () => relay.pages.get('first')?.data === (await xmlOf(grace))).toBe(true);
  for (const property of properties) expect(relay.pages.get('first')?.data).toContain(property);
});
