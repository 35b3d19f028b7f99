import { execFileSync } from 'node:child_process';
import { once } from 'node:events';
import { readFile } from 'node:fs/promises';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { join } from 'node:path';
import type { Page } from 'playwright';
import { expect, onTestFinished, test } from 'vitest';
import { type Calendar, readCalendar } from '#contract/powerups/calendar.ts';
import { decodeDocument, encodeDocument } from '#contract/powerups/document.ts';
import { boxOf } from './harness/box-of.ts';
import { openEditor, openProject } from './harness/open-project.ts';
import { shareApplication } from './harness/share-application.ts';
import { typeInField } from './harness/type-in-field.ts';

/** Debian's own Python, which has Debian's calendar library. */
const python = (program: string, input = '') => execFileSync('/usr/bin/python3', ['-c', program], { input });

const writeFeed = `
import sys, pytz
from datetime import date, datetime, timedelta
from icalendar import Calendar, Event, Timezone, TimezoneStandard
feed = Calendar()
zone, rule = Timezone(tzid='Office time'), TimezoneStandard()
for name, value in dict(dtstart=datetime(1970, 1, 1), tzoffsetfrom=timedelta(hours=5.5), tzoffsetto=timedelta(hours=5.5)).items(): rule.add(name, value)
zone.add_component(rule)
feed.add_component(zone)
def add(title, start, end, **parameters):
    event = Event(uid=title, summary=title)
    event.add('dtstart', start, parameters)
    event.add('dtend', end, parameters)
    feed.add_component(event)
york = pytz.timezone('America/New_York').localize
add('Winter call', york(datetime(2026, 3, 6, 9)), york(datetime(2026, 3, 6, 10)))
add('Summer call', york(datetime(2026, 3, 9, 9)), york(datetime(2026, 3, 9, 10)))
add('Stand-up', datetime(2026, 3, 10, 15), datetime(2026, 3, 10, 16), TZID='Office time')
add('Fair', date(2026, 3, 17), date(2026, 3, 20))
sys.stdout.buffer.write(feed.to_ical())`;

const readExport = `
import sys, json
from icalendar import Calendar
events = Calendar.from_ical(sys.stdin.buffer.read()).walk('VEVENT')
print(json.dumps({e['summary']: [e['dtstart'].dt.isoformat(), e['dtend'].dt.isoformat(), e.get('description', '')] for e in events}))`;

import { photograph } from './harness/photograph.ts';

const description = `Grüße; one, two\n${'日本語 and more '.repeat(12)}see example.com`;
const plan: Calendar = {
  events: [
    { id: 'a', title: 'Design review', start: '2026-03-10T09:00:00.000Z', end: '2026-03-10T11:00:00.000Z', color: '#34a853', description },
  ],
  settings: { startFrom: 'firstEvent', timeFormat: '12h' },
};
const calendar = `<component type="QZ_Calendar_ID" eid="c" cid="c" x="10" y="50" w="800" h="620"><settings>
  <property name="calendarData" type="String">${encodeDocument(plan)}</property></settings></component>`;

const inside = (window: Page) => window.locator('.calendar');
const press = (place: Pick<Page, 'getByRole'>, name: string) => place.getByRole('button', { name, exact: true }).first().click();

test('a feed of another program comes in once and reaches another time zone, and that program reads the export', async () => {
  const feed = python(writeFeed);
  const server = createServer(({ url }, response) => response.writeHead(url === '/feed.ics' ? 200 : 404).end(feed)).listen(0, '127.0.0.1');
  onTestFinished(() => void server.close());
  await once(server, 'listening');
  const app = await shareApplication({ settings: { QZ_FETCH_PRIVATE: 'true', TZ: 'Europe/Berlin', LC_ALL: 'de_DE.UTF-8' } });
  const { editor: one, user, project } = await openProject(app, [calendar]);
  const second = await shareApplication({ serviceUrl: await app.serviceUrl(), settings: { TZ: 'America/Los_Angeles' } });
  const two = await openEditor(second, user, project);
  await one.locator('#c').dblclick();

  const sync = async (path: string) => {
    await one.getByLabel('Address of the feed').fill(`http://127.0.0.1:${(server.address() as AddressInfo).port}/${path}`);
    await press(one, 'Sync');
  };
  for (const isFirst of [true, false]) {
    await press(inside(one), 'Sync with iCal');
    if (isFirst) await sync('missing.ics');
    if (isFirst) await press(one.getByRole('alertdialog', { name: 'Failed to sync with iCal.' }), 'OK');
    if (isFirst) await photograph(one, 'sync');
    await sync('feed.ics');
    await one.getByRole('dialog').waitFor({ state: 'detached' });
  }
  const daysOf = (window: Page, title: string) =>
    inside(window)
      .locator(`[data-date]:has([title="${title}"])`)
      .evaluateAll((days) => days.map((day) => day.dataset.date?.slice(8)));
  await expect.poll(() => daysOf(two, 'Fair')).toEqual(['17', '18', '19']);
  await expect.poll(() => inside(two).getByTitle('Summer call').innerText()).toContain('6:00 AM');
  await inside(one).getByTitle('Fair').first().dragTo(inside(one).locator('[data-date="2026-03-24"]'));
  await expect.poll(() => daysOf(two, 'Fair')).toEqual(['24', '25', '26']);
  const stored = await one.evaluate(() => Reflect.get(qz_main.editorController?.page?.getComponentByCID('c') ?? {}, 'calendarData'));
  expect(readCalendar(decodeDocument(stored)).events).toHaveLength(5);

  await press(one.getByRole('complementary'), 'Export');
  await one.getByRole('menuitem', { name: 'iCalendar (ICS)' }).click();
  const exported = () => readFile(join(app.profileFolder, 'downloads', 'calendar_export.ics'), 'utf8');
  await expect.poll(exported).toMatch(/END:VCALENDAR$/);
  expect((await exported()).split('\r\n').filter((line) => Buffer.byteLength(line) > 75)).toEqual([]);
  expect(JSON.parse(String(python(readExport, await exported())))).toEqual({
    'Design review': ['2026-03-10T09:00:00+00:00', '2026-03-10T11:00:00+00:00', description],
    'Winter call': ['2026-03-06T14:00:00+00:00', '2026-03-06T15:00:00+00:00', ''],
    'Summer call': ['2026-03-09T13:00:00+00:00', '2026-03-09T14:00:00+00:00', ''],
    'Stand-up': ['2026-03-10T09:30:00+00:00', '2026-03-10T10:30:00+00:00', ''],
    Fair: ['2026-03-24', '2026-03-27', ''],
  });

  await inside(one).locator('[data-date="2026-03-20"]').click();
  await photograph(one, 'month');
  await one.keyboard.press('Escape');
  await inside(one).getByTitle('Design review').click();
  await one.getByRole('link', { name: 'example.com' }).waitFor();
  await photograph(one, 'event');
  await press(one.getByRole('dialog'), 'Edit');
  await photograph(one, 'form');
  // The browser speaks English here as there. Its fields begin with the day all the same.
  await one.getByLabel('Start', { exact: true }).focus();
  await one.keyboard.type('10032026');
  await expect.poll(() => one.getByLabel('Start', { exact: true }).inputValue()).toBe('2026-03-10T10:00');
  await one
    .getByRole('button', { name: /: calendar$/ })
    .first()
    .click();
  await expect.poll(() => one.locator('.qz-calendar th').first().innerText()).toBe('Mo');
  await one.keyboard.press('Escape');
  await one.keyboard.press('Escape');
  for (const [view, theme] of Object.entries({ Week: 'Dark', Year: 'Blue', Agenda: 'Purple' })) {
    await press(inside(one), view);
    await one.getByRole('complementary').getByLabel('Theme').selectOption({ label: theme });
    await inside(two)
      .and(two.locator(`.theme-${theme.toLowerCase()}:has([data-view=${view.toLowerCase()}])`))
      .waitFor();
    await photograph(one, view);
  }
});

test('a swimlane comes from the palette, and its lanes are ordered by their labels', async () => {
  const app = await shareApplication();
  const { editor } = await openProject(app, []);
  await editor.getByRole('searchbox').first().fill('swimlane');
  await editor.keyboard.press('Enter');
  await press(editor.getByRole('complementary'), 'Work inside');
  const lanes = editor.locator('.swimlane');
  await lanes.getByRole('heading').last().dblclick();
  await typeInField(editor, 'Customer');
  await photograph(editor, 'swimlane');
  await editor.keyboard.press('Enter');
  const { x, y } = await boxOf(lanes.getByRole('heading').first());
  await lanes.getByRole('heading', { name: 'Customer' }).hover();
  await editor.mouse.down();
  await editor.mouse.move(x + 10, y + 10, { steps: 10 });
  await lanes.locator('> [data-held]:first-child').waitFor();
  await editor.mouse.up();
  await editor.keyboard.press('Control+z');
  await expect.poll(() => lanes.getByRole('heading').allTextContents()).toEqual(['Swim lane', 'Swim lane', 'Customer']);
  await editor.keyboard.press('Control+y');
  await expect.poll(() => lanes.getByRole('heading').allTextContents()).toEqual(['Customer', 'Swim lane', 'Swim lane']);
});
