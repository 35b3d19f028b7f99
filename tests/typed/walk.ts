import { join } from 'node:path';
import type { Page } from 'playwright';
import { expect } from 'vitest';
import { openSqlite } from '#service/store/sqlite.ts';
import { soon } from '../harness/patience.ts';
import type { Application } from '../harness/start-application.ts';
import { find } from './in-page.ts';

/** From a fresh window to a place: buttons by their names, or what else leads there. */
export type Step = string | { name: string; go(page: Page): Promise<unknown> };
type Way = 'Escape' | 'a click beside it' | 'a reload';

const ways: readonly Way[] = ['Escape', 'a click beside it', 'a reload'];

/** In milliseconds. */
const longestWalk = 200_000;

const nameOf = (step: Step) => (typeof step === 'string' ? step : step.name);

// `QZ_WALK=1 npm test typed` runs it: it goes as deep as the machine lets it, so it does not end alike each time.
/** Presses all there is to press, down to this depth, writes into every field that shows, and leaves it in each way. */
export class Walk {
  private page: Page | undefined;
  private readonly known = { buttons: new Set<string>(), fields: new Set<string>() };
  private isFresh = false;
  /** How many words it has written and looked for. */
  count = 0;
  readonly lost: string[] = [];
  /** On a busy machine it comes less deep. */
  private readonly end = Date.now() + longestWalk;

  constructor(
    private readonly app: Application,
    private readonly open: () => Promise<Page>,
    private readonly depth: number,
  ) {}

  /** From these places, or from all buttons of a fresh window whose names fit, one level after the other. */
  async from(starts: readonly Step[] | RegExp): Promise<void> {
    const { buttons } = await this.look(await this.fresh());
    if (this.known.buttons.size === 0) take(buttons, this.known.buttons);
    const paths: Step[][] = (starts instanceof RegExp ? buttons.filter((name) => starts.test(name)) : starts).map((start) => [start]);
    const seenAgain = new Set<Step[]>();
    for (const path of paths) {
      if (Date.now() > this.end) return;
      const next = await this.visit(path);
      paths.push(...next.map((name) => [...path, name]));
      // What was written meanwhile, as a new card, can be pressed, too.
      if (next.length > 0 && !seenAgain.has(path)) paths.push(path);
      seenAgain.add(path);
    }
  }

  private async visit(path: readonly Step[]): Promise<string[]> {
    const before = await this.components();
    const page = await this.go(path);
    // A component that was only put there has its own turn.
    if (!page || (typeof path.at(-1) === 'string' && (await this.components()) > before)) return [];
    try {
      return await this.explore(page, path);
    } catch (error) {
      // Some buttons lead to another page a while later.
      if (await isHere(page)) throw error;
      this.page = undefined;
      return [];
    }
  }

  /** Writes into what is new there, and answers the buttons that are. */
  private async explore(page: Page, path: readonly Step[]): Promise<string[]> {
    const { buttons, fields } = await this.look(page);
    // Each component has buttons and fields of its own.
    const own = (name: string) => (name.startsWith('component: ') ? nameOf(path[0] as Step) + name : name);
    const newFields = take(fields, this.known.fields, own);
    if (newFields.length > 0) await this.write(path, newFields);
    return path.length < this.depth ? take(buttons, this.known.buttons, own) : [];
  }

  /** Writes into these fields and leaves, in each way. */
  private async write(path: readonly Step[], fields: readonly string[]): Promise<void> {
    for (const way of ways) {
      const page = await this.go(path);
      if (!page) continue;
      const typed: { word: string; field: string }[] = [];
      for (const field of fields) {
        const place = await page.evaluate((field) => finder.aim(field), field);
        if (!place) continue;
        const word = `Typed${++this.count}x`;
        await page.mouse.click(place.x, place.y);
        await page.keyboard.type(word);
        const isIn = (await page.evaluate((field) => finder.read(field), field))?.includes(word);
        if (isIn && !(way === 'Escape' && place.isTitle)) typed.push({ word, field });
      }
      if (await this.leave(page, way)) continue;
      for (const { word, field } of typed) {
        const isStored = await soonTrue(() => this.isStored(word) || this.isInDrawer(word));
        if (!isStored) this.lose(path, field, way, 'it is nowhere');
        else if (!this.isStored(word)) await this.expectBack(path, field, way, word);
      }
    }
  }

  /** What only this machine has is in its field again, wherever that shows: its place may have gone with what was done there. */
  private async expectBack(path: readonly Step[], field: string, way: Way, word: string): Promise<void> {
    const page = await this.go(path);
    if (!page) return;
    let shown: string | undefined;
    const isBack = async () => {
      shown = await page.evaluate((field) => finder.enter(field), field);
      return shown === undefined || shown.includes(word);
    };
    if (!(await soonTrue(isBack))) this.lose(path, field, way, `it lies in the drawer, but the field has "${shown}"`);
  }

  private lose(path: readonly Step[], field: string, way: Way, how: string): void {
    this.lost.push(`${path.map(nameOf).join(' / ')} / ${field}, left by ${way}: ${how}`);
  }

  /** Answers whether its user was asked about it, and has let it go. */
  private async leave(page: Page, way: Way): Promise<boolean> {
    const question = page.getByRole('alertdialog');
    if (way === 'Escape') await page.keyboard.press('Escape');
    else if (way === 'a click beside it') {
      const { x, y } = await page.evaluate(() => finder.beside());
      await page.mouse.click(x, y);
    } else {
      await page.evaluate(() => void setTimeout(() => location.reload()));
      await soon(async () => expect(!(await isHere(page)) || (await question.isVisible())).toBe(true));
    }
    if (way !== 'a reload') await page.evaluate(() => finder.rest());
    const isAsked = await question.isVisible();
    if (isAsked) await question.getByRole('button').last().click();
    if (way === 'a reload') await this.ready(page);
    return isAsked;
  }

  private isStored(word: string): boolean {
    const sqlite = openSqlite(join(this.app.profileFolder, 'service', 'service.db'), { readOnly: true });
    try {
      const tables = sqlite.prepare("SELECT name FROM sqlite_master WHERE type = 'table'").all() as { name: string }[];
      return tables.some(({ name }) => {
        const columns = (sqlite.prepare(`PRAGMA table_info("${name}")`).all() as { name: string }[]).map((column) => `"${column.name}"`);
        return sqlite.prepare(`SELECT 1 FROM "${name}" WHERE instr(concat_ws(' ', ${columns}), ?) LIMIT 1`).get(word) !== undefined;
      });
    } finally {
      sqlite.close();
    }
  }

  private async isInDrawer(word: string): Promise<boolean> {
    const look = async (word: string) => {
      const answer = <Value>(request: IDBRequest<Value>) =>
        new Promise<Value>((resolve, reject) =>
          Object.assign(request, { onsuccess: () => resolve(request.result), onerror: () => reject(request.error) }),
        );
      const database = await answer(indexedDB.open('kept'));
      const isMade = database.objectStoreNames.contains('kept');
      const kept = isMade ? await answer<{ words: string }[]>(database.transaction('kept').objectStore('kept').getAll()) : [];
      database.close();
      return kept.some(({ words }) => words.includes(word));
    };
    return (await this.page?.evaluate(look, word).catch(() => false)) ?? false;
  }

  private async components(): Promise<number> {
    const count = () => ('qz_main' in globalThis && qz_main.editorController?.page?.childComponents.size()) || 0;
    return (await this.page?.evaluate(count).catch(() => 0)) ?? 0;
  }

  private async look(page: Page) {
    return page.evaluate(() => ({ buttons: finder.buttons(), fields: finder.fields() }));
  }

  /** Comes to a place: from where one is, or where that does not lead there, from a fresh window. */
  private async go(path: readonly Step[]): Promise<Page | undefined> {
    for (const isSecond of [false, true]) {
      const page = isSecond ? await this.fresh(true) : await this.fresh();
      try {
        let isThere = true;
        for (const step of path) {
          this.isFresh = false;
          if (typeof step === 'string') isThere &&= await page.evaluate((name) => finder.press(name), step);
          else await step.go(page);
          if (!isThere) break;
        }
        if (isThere) {
          await page.evaluate(() => finder.rest());
          return page;
        }
      } catch (error) {
        // A button that leads out of the window has nothing to write in here.
        if (!page.isClosed() && !isSecond) continue;
        this.page = undefined;
        if (!page.isClosed() && typeof path[0] !== 'string') throw error;
      }
    }
    return undefined;
  }

  private async fresh(isNew = false): Promise<Page> {
    const { page } = this;
    if (page && !page.isClosed() && !isNew) {
      for (let i = 0; i < 5 && !this.isFresh; i++) await page.keyboard.press('Escape');
      if (await isHere(page)) return page;
    }
    // One window has to stay, or the application would end.
    const { pages } = this.app;
    const lasting = pages.find((each) => /signin|dashboard/.test(each.url())) ?? pages[0];
    if (page) for (const other of pages) if (other !== lasting) await other.close();
    this.page = await this.open();
    await this.ready(this.page);
    return this.page;
  }

  private async ready(page: Page): Promise<void> {
    await page.waitForFunction(
      () => !('qz_main' in globalThis) || !location.pathname.includes('editor') || qz_main.editorController?.pageloaded,
    );
    await page.evaluate(find);
    await page.evaluate(() => finder.rest());
    this.isFresh = true;
  }
}

/** Whether it is still the page that was opened. */
const isHere = (page: Page) => page.evaluate(() => globalThis.finder !== undefined).catch(() => false);

/** Whether this becomes true before anybody would wait any longer. */
const soonTrue = (test: () => boolean | Promise<boolean>) =>
  expect
    .poll(test, { timeout: 10_000 })
    .toBe(true)
    .then(
      () => true,
      () => false,
    );

/** Those that are new, which are known from now on. */
function take(names: readonly string[], known: Set<string>, keyOf = (name: string) => name): string[] {
  const fresh = names.filter((name) => !known.has(keyOf(name)));
  for (const name of fresh) known.add(keyOf(name));
  return fresh;
}
