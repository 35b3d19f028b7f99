import { setTimeout as pause } from 'node:timers/promises';
import type { Page } from 'playwright';
import { soon } from '../harness/patience.ts';
import type { Application } from '../harness/start-application.ts';
import { Fetches } from './Fetches.ts';
import { find } from './in-page.ts';
import { isInDrawer, searchService } from './where-kept.ts';

/** A step on the way from a fresh window to a place: the name of a button, or what else leads there. */
export type Step = string | { name: string; go(page: Page, isAnew: boolean): Promise<unknown> };
type Way = 'Escape' | 'a click beside it' | 'a reload';

const ways: readonly Way[] = ['Escape', 'a click beside it', 'a reload'];

/** How many presses lead from a fresh window to a place: `QZ_WALK=1 npm test typed` goes one deeper. */
const depth = process.env.QZ_WALK ? 3 : 2;

const refusal = 'it does not take the keys';

/** In milliseconds. Only what is lost is waited for so long. */
const longestWait = 30_000;

const nameOf = (step: Step) => (typeof step === 'string' ? step : step.name);
const pathName = (path: readonly Step[]) => path.map(nameOf).join(' / ');

/** How many words all walks of this process have written: an application that goes on still has those of the last one. */
let written = 0;

/**
 * Presses all there is to press, writes into every field that shows, and leaves it in each way. It waits for what the
 * page does, never for a time, so it takes the same way on every machine.
 */
export class Walk {
  private page: Page | undefined;
  private readonly fetches = new WeakMap<Page, Fetches>();
  private readonly known = { buttons: new Set<string>(), fields: new Set<string>() };
  private isFresh = false;
  /** The place where it stands, until it leaves. */
  private place: readonly Step[] | undefined;
  /** How many components the page has kept so far: one at the most, unless the walk goes inside of some. */
  private componentCount = 0;
  /** How many words it has written and looked for. */
  count = 0;
  readonly lost: string[] = [];

  private readonly isStored: (word: string) => boolean;

  constructor(
    private readonly app: Application,
    private readonly open: () => Promise<Page>,
  ) {
    this.isStored = searchService(app);
  }

  /** Walks from these places, or from all buttons of a fresh window whose names fit, one level after the other. */
  async from(starts: readonly Step[] | RegExp): Promise<void> {
    const { buttons } = await this.look(await this.fresh());
    if (this.known.buttons.size === 0) take(buttons, this.known.buttons);
    const paths: Step[][] = (starts instanceof RegExp ? buttons.filter((name) => starts.test(name)) : starts).map((start) => [start]);
    const seen = new Set<readonly Step[]>();
    // Only what was done there meanwhile has made these, and a fresh window lacks them.
    const late = new Set<readonly Step[]>();
    for (const path of paths) {
      const isSecond = seen.has(path);
      const next = await this.visit(path, !late.has(path));
      const further = next.map((name) => [...path, name]);
      if (isSecond) for (const each of further) late.add(each);
      paths.push(...further);
      // What was written meanwhile, as a new card, can be pressed, too.
      if (next.length > 0 && !isSecond) paths.push(path);
      seen.add(path);
    }
  }

  private async visit(path: readonly Step[], mayBeginAnew: boolean): Promise<string[]> {
    const page = await this.go(path, mayBeginAnew);
    if (!page) return [];
    const { componentCount } = this;
    const count = await this.components();
    const isInside = typeof path[0] !== 'string';
    this.componentCount = isInside ? count : Math.min(1, Math.max(count, componentCount));
    // A component that was only put there has its own turn.
    if (typeof path.at(-1) === 'string' && count > componentCount) {
      if (!isInside) await page.evaluate(clear);
      return [];
    }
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
    return path.length < depth ? take(buttons, this.known.buttons, own) : [];
  }

  /** Writes into these fields and leaves, in each way. What is lost is named once it is lost again. */
  private async write(path: readonly Step[], fields: readonly string[]): Promise<void> {
    for (const way of ways) {
      const lost = await this.writeAndLeave(path, fields, way);
      if (lost.length === 0) continue;
      await this.fresh();
      this.lost.push(...(await this.writeAndLeave(path, fields, way)));
    }
  }

  /**
   * Answers what was lost. A field may have gone with what was done there, or want a number: that it was passed over is only told. But one
   * that shows in a component takes the keys.
   */
  private async writeAndLeave(path: readonly Step[], fields: readonly string[], way: Way): Promise<string[]> {
    const page = await this.stay(path, fields, true);
    const failure = (field: string, how: string) => `${pathName(path)} / ${field}, left by ${way}: ${how}`;
    const passOver = (field: string, problem: string) => console.warn(`Passed over: ${failure(field, problem)}`);
    if (!page) {
      for (const field of fields) passOver(field, 'its place is not there');
      return [];
    }
    const typed: { word: string; field: string }[] = [];
    const lost: string[] = [];
    for (const field of fields) {
      const word = `Typed${++written}x`;
      this.count++;
      const { problem, isTitle } = await this.type(page, field, word);
      if (problem === refusal && typeof path[0] !== 'string') lost.push(failure(field, problem));
      else if (problem) passOver(field, problem);
      // Escape gives a title up.
      else if (!isTitle || way !== 'Escape') typed.push({ word, field });
    }
    if (await this.leave(page, way)) return lost;
    for (const { word, field } of typed) {
      const how = await this.lossOf(path, field, word);
      if (how) lost.push(failure(field, how));
    }
    return lost;
  }

  private async lossOf(path: readonly Step[], field: string, word: string): Promise<string> {
    const isKept = async () => this.isStored(word) || (this.page !== undefined && (await isInDrawer(this.page, word)));
    if (!(await soonTrue(isKept))) return 'it is nowhere';
    return this.isStored(word) ? '' : this.missing(path, field, word);
  }

  /** Answers why the field does not have the word now. */
  private async type(page: Page, field: string, word: string): Promise<{ problem?: string; isTitle?: boolean }> {
    const place = await page.evaluate((field) => finder.aim(field), field);
    if (!place) return { problem: 'it does not show' };
    const takesKeys = () => page.evaluate((field) => finder.takesKeys(field), field);
    await page.mouse.click(place.x, place.y);
    // In some components one has to go inside first: letters would be commands before that.
    if (!(await takesKeys())) await page.mouse.dblclick(place.x, place.y);
    if (!(await takesKeys())) return { problem: refusal };
    await page.keyboard.type(word);
    const isIn = (await page.evaluate((field) => finder.read(field), field))?.includes(word) === true;
    return isIn ? { isTitle: place.isTitle } : { problem: 'the word is not in it' };
  }

  /** What only this machine has is in its field again, wherever that shows: its place may have gone with what was done there. */
  private async missing(path: readonly Step[], field: string, word: string): Promise<string> {
    const page = await this.stay(path, [field], false);
    if (!page) return '';
    let shown: string | undefined;
    const isBack = async () => {
      shown = await page.evaluate((field) => finder.enter(field), field);
      return shown === undefined || shown.includes(word);
    };
    const isKept = await soonTrue(isBack);
    // A component may be left by that.
    if (typeof path[0] !== 'string') this.place = undefined;
    return isKept ? '' : `it lies in the drawer, but the field has "${shown}"`;
  }

  /** Answers whether its user was asked about it, and has let it go. */
  private async leave(page: Page, way: Way): Promise<boolean> {
    this.place = undefined;
    const question = page.getByRole('alertdialog');
    if (way === 'Escape') await page.keyboard.press('Escape');
    else if (way === 'a click beside it') {
      const { x, y } = await page.evaluate(() => finder.beside());
      await page.mouse.click(x, y);
    } else {
      await page.evaluate(() => void setTimeout(() => location.reload()));
      await soon(async () => (!(await isHere(page)) || (await question.isVisible()) ? undefined : Promise.reject(new Error('It stays'))));
    }
    if (way !== 'a reload') await this.rest(page);
    const isAsked = await question.isVisible();
    // While the page waits to be left, nothing else can be pressed from here.
    const answer = () => page.evaluate(() => [...document.querySelectorAll<HTMLElement>('[role=alertdialog] button')].at(-1)?.click());
    if (isAsked) await answer();
    if (way !== 'a reload') return isAsked;
    const isGone = async () => {
      if (!(await isHere(page))) return;
      // Another question may follow.
      await answer().catch(() => {});
      throw new Error('It stays after the answer');
    };
    if (isAsked) await soon(isGone);
    if (page.isClosed()) this.page = undefined;
    else await this.ready(page);
    return isAsked;
  }

  /** Comes to a place that shows one of these fields, unless it stands there already. */
  private async stay(path: readonly Step[], fields: readonly string[], mayBeginAnew: boolean): Promise<Page | undefined> {
    const { page } = this;
    const isThere = page && this.place === path && (await this.shows(page, fields).catch(() => false));
    return isThere ? page : this.go(path, mayBeginAnew, fields);
  }

  private async shows(page: Page, fields: readonly string[]): Promise<boolean> {
    return (await this.look(page)).fields.some((field) => fields.includes(field));
  }

  private async components(): Promise<number> {
    const count = () => ('qz_main' in globalThis && qz_main.editorController?.page?.childComponents.size()) || 0;
    return (await this.page?.evaluate(count).catch(() => 0)) ?? 0;
  }

  private async look(page: Page) {
    return page.evaluate(() => ({ buttons: finder.buttons(), fields: finder.fields() }));
  }

  /** Comes to a place: from where one is, or where that does not lead there, from a fresh window. */
  private async go(path: readonly Step[], mayBeginAnew = true, fields: readonly string[] = []): Promise<Page | undefined> {
    const near = await this.goOn(path, fields).catch(() => undefined);
    if (near) return near;
    for (const isAnew of mayBeginAnew ? [false, true] : [false]) {
      // A component is made anew, which takes no other window.
      const page = await this.fresh(isAnew && typeof path[0] === 'string');
      try {
        let isThere = true;
        let before: Step | undefined;
        for (const step of path) {
          this.isFresh = false;
          if (typeof step === 'string') isThere = (await this.press(page, step)) || (await this.pressAfter(page, before, step));
          else await step.go(page, isAnew);
          if (!isThere) break;
          await this.rest(page);
          // A panel may still show what was open in it.
          if (fields.length > 0 && step !== path.at(-1) && (await this.shows(page, fields))) break;
          before = step;
        }
        if (!isThere) continue;
        const last = path.at(-1);
        // The last press may have closed what was open already.
        if (fields.length > 0 && typeof last === 'string' && !(await this.shows(page, fields)) && (await this.press(page, last)))
          await this.rest(page);
        this.place = path;
        return page;
      } catch (error) {
        // A button that leads out of the window has nothing to write in here.
        if (!page.isClosed() && !isAnew) continue;
        this.page = undefined;
        if (!page.isClosed() && typeof path[0] !== 'string') throw error;
      }
    }
    return undefined;
  }

  /** Presses the next button without leaving the place where that stands: to come out and in again takes longer than most presses. */
  private async goOn(path: readonly Step[], fields: readonly string[]): Promise<Page | undefined> {
    const { page } = this;
    const [start, last] = [path[0], path.at(-1)];
    if (!page || !start || typeof last !== 'string' || path.length === 1) return undefined;
    // A panel could still have the words in a field that nobody has left.
    if (typeof start === 'string' && fields.length > 0) return undefined;
    const kind = typeof start === 'string' ? undefined : start.name;
    for (let i = 0; i < 5 && (await page.evaluate((name) => finder.isCovered(name), last)); i++) await page.keyboard.press('Escape');
    if (kind && !(await page.evaluate((kind) => finder.isInside?.(kind), kind))) return undefined;
    if (!(await this.press(page, last))) return undefined;
    this.isFresh = false;
    await this.rest(page);
    if (fields.length > 0 && !(await this.shows(page, fields))) return undefined;
    this.place = path;
    return page;
  }

  private press(page: Page, name: string): Promise<boolean> {
    return page.evaluate((name) => finder.press(name), name);
  }

  /** The button before it may have closed what was open already. */
  private async pressAfter(page: Page, before: Step | undefined, name: string): Promise<boolean> {
    if (typeof before !== 'string' || !(await this.press(page, before))) return false;
    await this.rest(page);
    return this.press(page, name);
  }

  private async fresh(isNew = false): Promise<Page> {
    this.place = undefined;
    const { page } = this;
    if (page && !page.isClosed() && !isNew) {
      // What was pressed last may only now close the window.
      for (let i = 0; i < 5 && !this.isFresh; i++) await page.keyboard.press('Escape').catch(() => {});
      // The browser itself takes the key for that, but not one that comes from a test.
      await page.evaluate(() => document.fullscreenElement && document.exitFullscreen()).catch(() => {});
      if (await isHere(page)) return page;
    }
    // One window has to stay, or the application would end.
    const { pages } = this.app;
    const lasting = pages.find((each) => /signin|dashboard/.test(each.url())) ?? pages[0];
    if (page) for (const other of pages) if (other !== lasting) await other.close();
    this.page = await this.open();
    await this.page.emulateMedia({ reducedMotion: 'reduce' });
    await this.ready(this.page);
    return this.page;
  }

  private async ready(page: Page): Promise<void> {
    await page.waitForFunction(
      () => !('qz_main' in globalThis) || !location.pathname.includes('editor') || qz_main.editorController?.pageloaded,
    );
    await page.evaluate(find);
    await this.rest(page);
    this.isFresh = true;
  }

  private rest(page: Page): Promise<void> {
    const fetches = this.fetches.get(page) ?? new Fetches(page);
    this.fetches.set(page, fetches);
    return fetches.rest();
  }
}

/** Leaves one component on the page, so that the window stays quick. */
function clear(): void {
  const editor = qz_main.editorController;
  editor?.editManager.deleteComponent([...(editor.page?.childComponents.data ?? [])].slice(1) as never);
}

/** Whether it is still the page that was opened. */
const isHere = (page: Page) => page.evaluate(() => globalThis.finder !== undefined).catch(() => false);

async function soonTrue(test: () => boolean | Promise<boolean>): Promise<boolean> {
  for (const end = Date.now() + longestWait; Date.now() < end; await pause(50)) if (await test()) return true;
  return false;
}

/** The names that are new, which are known from now on. A number in a name, as of a day or of projects, makes no other button. */
function take(names: readonly string[], known: Set<string>, keyOf = (name: string) => name): string[] {
  const fresh: string[] = [];
  for (const name of names) {
    const key = keyOf(name).replace(/\d+/g, '0');
    if (!known.has(key)) fresh.push(name);
    known.add(key);
  }
  return fresh;
}
