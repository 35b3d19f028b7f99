import { randomUUID } from 'node:crypto';
import type { AutomationFields } from '#contract/automations/calls.ts';
import { actionOf, type Catalogue } from '#contract/automations/catalogue.ts';
import type { RunDrawing } from '#contract/automations/drawing.ts';
import type { SavedAutomation } from '#contract/automations/record.ts';
import { type AutomationRun, isUnderWay, type TriggerKind } from '#contract/automations/run.ts';
import { madeTypeOf } from '#contract/automations/types.ts';
import { makeNoun, readSay } from '#contract/automations/wordings.ts';
import { cutBetweenWords, withArticle, withCapitalFirst } from '#contract/automations/words.ts';
import { isRecord, parsedJSON } from '#contract/plain-data.ts';
import { longestTitle } from '#contract/records/ProjectRecord.ts';
import { Requests } from '../ai/Requests.ts';
import type { Caller } from '../base/Caller.ts';
import { inTimeZone } from '../base/time-zone.ts';
import { Refusal, sentenceOf } from '../Refusal.ts';
import type { Service } from '../Service.ts';
import { type AutomationRow, Automations, readRecord } from './Automations.ts';
import { Apps, MaybeSent, type ReadItem } from './apps.ts';
import { listFromWords } from './drafting.ts';
import { Happenings } from './Happenings.ts';
import { LocalAgents } from './LocalAgents.ts';
import { aboutTopic, makeOf } from './make.ts';
import { activeOwnerOf } from './owner.ts';
import { checkPlace } from './places.ts';
import { type Cause, type RunRow, Runs, toRun } from './Runs.ts';

/** The longest time between two looks for new events, and for what is due after the machine has slept, in milliseconds. */
const longestWait = 10_000;
/** How long a drawing belongs to a window that says nothing, in milliseconds. */
const lease = 120_000;
const returnTime = 15_000;
/** The last days of two months lie no further apart. What is planned beyond comes from a clock that was ahead. */
const longestGap = 63 * 86_400_000;
/** How many windows may give up on a drawing. */
const mostTries = 5;

/** What is kept of a run between making and drawing. */
type Kept = Pick<RunDrawing, 'what' | 'isPictured'> & { readonly title: string; readonly spaceId: string; readonly isOwnBoard: boolean };

/** Runs the automations: one run of each at a time, each step noted before the next one begins. */
export class Runner {
  private readonly working = new Set<string>();
  /** The claims of the windows that have begun to draw since the service was started. */
  private readonly claims = new Set<string>();
  private timer: NodeJS.Timeout | undefined;

  constructor(private readonly service: Service) {}

  /** Goes on where the last end of the service has left off. */
  start(): void {
    const { database, lifetime } = this.service;
    database.run(
      `UPDATE automationRuns SET thenStatus = 'failed', mayHaveArrived = 1, finishedAt = ?, thenReason = ? WHERE thenStatus = 'sending'`,
      Date.now(),
      'it was cut off while it was being sent, so it may have arrived.',
    );
    // A window that has outlived this end says so soon.
    database.run("UPDATE automationRuns SET lease = min(lease, ?) WHERE status = 'running'", Date.now() + returnTime);
    lifetime.addEventListener('abort', () => clearTimeout(this.timer));
    this.tick();
  }

  /** Starts what is due, and waits for the next. */
  tick(): void {
    const { database, lifetime } = this.service;
    if (lifetime.aborted) return;
    let next = Number.POSITIVE_INFINITY;
    try {
      this.queueDue(Date.now());
      const sql = "SELECT DISTINCT automation FROM automationRuns WHERE status = 'queued' OR (status = 'running' AND made IS NULL)";
      for (const { automation } of database.all<{ automation: string }>(sql)) this.wake(automation);
      for (const username of new Set(this.waiting().map((run) => run.username))) this.tellOwner(username);
      next = database.get<{ next: number | null }>('SELECT min(next) AS next FROM automations')?.next ?? next;
    } catch (error) {
      this.service.report(`Automations could not be started: ${(error as Error).stack}`);
    }
    clearTimeout(this.timer);
    this.timer = setTimeout(() => this.tick(), Math.min(longestWait, Math.max(0, next - Date.now()))).unref();
  }

  /** One run for however many times were missed, and one for each thing that has happened. */
  private queueDue(now: number): void {
    const { database } = this.service;
    const [runs, automations, happenings] = [this.service.use(Runs), this.service.use(Automations), this.service.use(Happenings)];
    const due = 'SELECT * FROM automations WHERE next <= ? OR next > ?';
    database.transaction(() => {
      for (const row of database.all<AutomationRow & { next: number }>(due, now, now + longestGap)) {
        if (row.next <= now && !runs.current(row.id)) runs.add(row.id, 'schedule');
        automations.plan(row, now);
      }
      for (const { automation, cause } of happenings.take()) runs.add(automation, 'quazel', cause);
    });
  }

  /** Starts a run by hand. One that is under way goes on as it is. */
  runByHand({ user }: Caller, id: string): AutomationRun {
    const runs = this.service.use(Runs);
    const { when, in: place } = readRecord(this.service.use(Automations).find(user, id));
    const current = runs.current(id);
    if (current) return toRun(current);
    const sql = 'SELECT cause FROM automationRuns WHERE automation = ? ORDER BY rowid DESC LIMIT 1';
    const last = when.kind === 'quazel' ? this.service.database.get<{ cause: string }>(sql, id) : undefined;
    if (when.kind === 'quazel' && !last && (place.mode === 'eventboard' || place.mode === 'eventspace'))
      throw new Refusal('Nothing has happened yet that this could be about. It runs by itself when something does.');
    return this.begin(id, 'manual', last && JSON.parse(last.cause));
  }

  /** Something has started it. */
  begin(id: string, kind: TriggerKind, cause?: Cause): AutomationRun {
    const runs = this.service.use(Runs);
    const run = runs.add(id, kind, cause);
    this.wake(id);
    return toRun(runs.find(run) as RunRow);
  }

  wake(automation: string): void {
    if (this.working.has(automation) || this.service.lifetime.aborted) return;
    this.working.add(automation);
    const work = async () => {
      // The request that has started the run is answered first.
      await new Promise(setImmediate);
      while (await this.advance(automation)) {
        // The next run of the same.
      }
    };
    work()
      .catch((error) => this.service.lifetime.aborted || this.service.report(`An automation failed: ${error.stack}`))
      .finally(() => this.working.delete(automation));
  }

  /** True when the next run can begin. */
  private async advance(automation: string): Promise<boolean> {
    const { database, lifetime } = this.service;
    if (lifetime.aborted) return false;
    const runs = this.service.use(Runs);
    const run = runs.current(automation);
    const row = database.get<AutomationRow>('SELECT * FROM automations WHERE id = ?', automation);
    if (!run || !row || run.thenStatus === 'sending') return false;
    if (run.made === null) {
      try {
        if (!(await this.make(run, row))) return true;
      } catch (error) {
        if (lifetime.aborted) return false;
        // One that was turned off has its end.
        if (runs.find(run.id)?.status !== 'skipped') this.fail(run, error);
        return true;
      }
    }
    this.tellOwner(row.username);
    return false;
  }

  /** Reads and makes. False for a run that is skipped. */
  private async make(run: RunRow, row: AutomationRow): Promise<boolean> {
    const { service } = this;
    const [runs, requests] = [service.use(Runs), service.use(Requests)];
    const { model: usual, credits } = requests;
    const signal = AbortSignal.any([service.lifetime, runs.whileWanted(row.id)]);
    const owner = activeOwnerOf(service, row);
    const record = readRecord(row);
    const { make, sourceApp, monthlyCap, then } = record;
    const skip = (reason: string) => {
      runs.change(run.id, { status: 'skipped', reason, finishedAt: Date.now() });
      this.tellEnd(run.id);
      return false;
    };
    if (run.startedAt === null && runs.countOf(row.id) >= monthlyCap) {
      return skip(`It has had its ${monthlyCap} ${monthlyCap === 1 ? 'run' : 'runs'} of this month.`);
    }
    const cause: Cause = JSON.parse(run.cause);
    const place = placeOf(record, cause);
    try {
      checkPlace(owner, place);
    } catch (error) {
      // Not every board that its owner sees something happen on is theirs to change.
      if (record.in.mode.startsWith('event') && error instanceof Refusal) return skip(error.message);
      throw error;
    }
    if (cause.boardId) owner.project(cause.boardId);
    const isOwn = make.agent === 'local';
    // The user's agent may be asked what belongs to the topic before it makes anything, so the stage changes only when it takes the work.
    const isTaken = () => runs.find(run.id)?.stage === 'waiting' && runs.change(run.id, { stage: 'making' });
    const model = isOwn ? service.use(LocalAgents).modelOf(row.username, isTaken) : usual;

    const copies = make.build === 'place' && make.readBy !== 'ai';
    runs.change(run.id, {
      status: 'running',
      startedAt: run.startedAt ?? Date.now(),
      stage: sourceApp ? 'reading' : copies ? 'placing' : 'making',
    });
    const read = await this.read(owner, record, cause);
    signal.throwIfAborted();
    const items = await aboutTopic({ caller: owner, model, signal }, make.filter, read);
    signal.throwIfAborted();
    if (items.length === 0 && (sourceApp || make.filter.trim())) {
      return skip(read.length === 0 ? 'There was nothing new to read.' : `Nothing was about ${make.filter.trim()}.`);
    }

    runs.change(run.id, { stage: make.build === 'place' ? 'placing' : isOwn ? 'waiting' : 'making' });
    // What nobody has named is called by what it holds, not by when it is made.
    const holds = readSay(record, service.use(Automations).catalogue).replace(/^the /, '');
    const called = record.madeName ? withCapitalFirst(holds) : record.name;
    const write = () =>
      inTimeZone(record.timezone, () => makeOf({ caller: owner, model, signal }, { ...record, name: called, in: place }, items));
    // An update is asked for by the window, which knows what is there.
    const isCounted = !copies && !isOwn && (place.mode !== 'item' || make.build === 'place');
    const what = await (isCounted ? requests.inTurn(row.username, () => credits.spend(row.username, write)) : write());
    signal.throwIfAborted();
    const title = this.titleFor(row.id, { ...record, name: called }, what);
    const kept: Kept = { what, title, spaceId: place.spaceid, isOwnBoard: !place.boardId, isPictured: then !== null };
    runs.change(run.id, {
      made: JSON.stringify(kept),
      // What an update is to say is only asked for by the window that draws it.
      stage: what.kind === 'update' ? 'making' : 'drawing',
      boardId: place.boardId || run.boardId || randomUUID(),
      credits: isCounted && credits.total > 0 ? 1 : 0,
    });
    return true;
  }

  private async read(owner: Caller, { sourceApp, when, make }: SavedAutomation, { items }: Cause): Promise<readonly ReadItem[]> {
    if (items) return items;
    if (!sourceApp) return [];
    this.service.use(Automations).checkApps(owner.user, { sourceApp, then: null });
    const connector = this.service.use(Apps).connectors.get(sourceApp);
    const { source } = make;
    // Words stand for a search of the app.
    const read = !make.read && source.trim() ? (await listFromWords(owner, { app: sourceApp, text: source })).read : make.read;
    return connector ? connector.read(owner.user, { when, read, source, signal: this.service.lifetime }) : [];
  }

  /** A board of its own says when it was made, and which of that day it is, or nobody could tell one from the next. */
  private titleFor(automation: string, { name, make, timezone }: SavedAutomation, what: RunDrawing['what']): string {
    const given = titleOf(what) || make.title.trim() || name || madeTypeOf(make.type)?.label || 'Board';
    const title = cutBetweenWords(given, longestTitle - 30);
    const day = new Date().toLocaleDateString('en', { timeZone: timezone, day: 'numeric', month: 'short', year: 'numeric' });
    const dated = `${title}${/[?!.…]$/.test(title) ? '' : ','} ${day}`;
    const sql = 'SELECT count(*) AS count FROM automationRuns WHERE automation = ? AND substr(boardTitle, 1, ?) = ?';
    const { count = 0 } = this.service.database.get<{ count: number }>(sql, automation, dated.length, dated) ?? {};
    return count > 0 ? `${dated} (${count + 1})` : dated;
  }

  private fail({ id, automation }: Pick<RunRow, 'id' | 'automation'>, error: unknown): void {
    if (!(error instanceof Refusal)) this.service.report(`A run failed: ${(error as Error).stack}`);
    const reason = sentenceOf(error);
    this.service.use(Runs).change(id, { status: 'failed', reason, finishedAt: Date.now(), made: null, picture: null });
    this.pauseFor(automation, reason);
    this.tellEnd(id);
  }

  /** Tells the windows of the owner. Without a text they only show it where it is listed. */
  private tellEnd(id: string): void {
    const run = this.service.use(Runs).find(id);
    const row = run && this.service.database.get<AutomationRow>('SELECT * FROM automations WHERE id = ?', run.automation);
    if (!row) return;
    const record = readRecord(row);
    const text = record.make.notify === false ? '' : endText(record, run, this.service.use(Automations).catalogue);
    const notice = { cmd: 'automationended', text, automation: row.id, run: toRun(run), sessionID: '' };
    this.service.notices.tell(row.username, () => notice);
  }

  /** Pauses an automation that lacks the sign-in of an app: it would only fail again. */
  private pauseFor(automation: string, reason: string): void {
    if (/^(Re)?connect /i.test(reason)) this.service.use(Automations).pause(automation, reason);
  }

  // Drawing

  /** What waits for a window of its owner. */
  private waiting(username?: string): (RunRow & { username: string })[] {
    return this.service.database.all(
      `SELECT automationRuns.*, username FROM automationRuns JOIN automations ON automations.id = automation
       WHERE status = 'running' AND made IS NOT NULL AND lease < $now ${username === undefined ? '' : 'AND username = $username'} ORDER BY automationRuns.rowid`,
      { now: Date.now(), ...(username !== undefined && { username }) },
    );
  }

  hasDrawings = ({ user }: Caller): boolean => this.waiting(user.username).length > 0;

  private tellOwner(username: string): void {
    this.service.notices.tell(username, () => ({ cmd: 'automationdrawings', isWaiting: true, sessionID: '' }));
  }

  claim(caller: Caller): RunDrawing | null {
    for (const run of this.waiting(caller.user.username)) {
      try {
        const drawing = this.drawingOf(caller, run);
        if (drawing) return drawing;
      } catch (error) {
        this.fail(run, error);
      }
      this.wake(run.automation);
    }
    return null;
  }

  /** Nothing where it is on the board already: the window that drew it did not come to say so. */
  private drawingOf(caller: Caller, run: RunRow): RunDrawing | undefined {
    const { service } = this;
    const { user } = caller;
    const { id, boardId } = run as { id: string; boardId: string };
    const { what, title, spaceId, isOwnBoard, isPictured }: Kept = JSON.parse(run.made as string);
    const project = service.projects.find(user, boardId);
    if (project && service.edits.hasPagesOf(boardId, `${user.username}/${id}`)) {
      this.drawn(run, { itemIds: [], boardTitle: project.title });
      return undefined;
    }
    if (run.tries >= mostTries) throw new Refusal('It could not be drawn on the board.');
    if (project || !isOwnBoard) caller.project(boardId, 'Editor');
    const space = project ? undefined : caller.place(spaceId);
    const claim = randomUUID();
    this.claims.add(claim);
    service.use(Runs).change(id, { claim, lease: Date.now() + lease, tries: run.tries + 1 });
    const company = project?.company ?? space?.clientid ?? user.company;
    const board = {
      id: boardId,
      company,
      title: project?.title ?? title,
      isNew: !project,
      space: { id: space?.id ?? '', clientid: company },
    };
    return { run: id, claim, board, what, isPictured };
  }

  keep(caller: Caller, { run, claim, stage }: AutomationFields<'keepdrawing'>): boolean {
    const { boardId } = this.claimed(caller, run, claim) ?? {};
    if (!boardId) return false;
    // The board exists by now, so the run can name it.
    const boardTitle = stage === 'picture' ? caller.project(boardId).title : null;
    this.service.use(Runs).change(run, { lease: Date.now() + lease, stage, ...(boardTitle && { boardTitle }) });
    return true;
  }

  end(caller: Caller, { run: id, claim, problem, picture, isLeft, ...drawn }: AutomationFields<'enddrawing'>): boolean {
    const run = this.claimed(caller, id, claim);
    // What fails while the service is away may do so for no other reason.
    const isCut = !this.claims.delete(claim);
    if (!run) return false;
    if (isLeft || (problem && isCut)) this.service.use(Runs).change(id, { claim: null, lease: 0 });
    else if (problem) this.fail(run, new Refusal(problem));
    else this.drawn(run, { ...drawn, ...(picture && { picture: Buffer.from(picture, 'base64') }) });
    this.wake(run.automation);
    return true;
  }

  private claimed({ user }: Caller, id: string, claim: string): RunRow | undefined {
    const run = this.service.use(Runs).find(id);
    if (run) this.service.use(Automations).find(user, run.automation);
    return run?.status === 'running' && run.claim === claim ? run : undefined;
  }

  private drawn(run: RunRow, { itemIds = [], boardTitle = '', picture, credits = 0 }: Drawn): void {
    const { then } = readRecord(
      this.service.database.get<AutomationRow>('SELECT * FROM automations WHERE id = ?', run.automation) as AutomationRow,
    );
    const action = then && actionOf(this.service.use(Automations).catalogue, { then });
    const waits = Boolean(action?.public && !then?.auto);
    this.service.use(Runs).change(run.id, {
      status: 'done',
      boardTitle,
      itemIds: JSON.stringify(itemIds),
      credits: run.credits + credits,
      finishedAt: Date.now(),
      made: null,
      claim: null,
      picture: picture ?? null,
      thenStatus: then ? 'waiting' : null,
    });
    if (then && !waits) void this.send(run.id);
    else this.tellEnd(run.id);
  }

  // The last step

  /** Sends what a run has made. That it is on its way is on the disk before it leaves: it must not go out twice. */
  async send(id: string): Promise<void> {
    const { service } = this;
    const [runs, automations] = [service.use(Runs), service.use(Automations)];
    const run = runs.find(id) as RunRow;
    const row = service.database.get<AutomationRow>('SELECT * FROM automations WHERE id = ?', run.automation);
    const { then } = row ? readRecord(row) : {};
    if (!row || !then) return;
    runs.change(id, { thenStatus: 'sending', thenReason: null, mayHaveArrived: 0 });
    try {
      await service.database.persist();
      const owner = activeOwnerOf(service, row);
      // The owner may have lost the board since it was made.
      owner.project(run.boardId ?? '');
      automations.checkApps(owner.user, { sourceApp: null, then });
      const address = `${service.url}#/board/${run.boardId}`;
      const thenRef = await service
        .use(Apps)
        .connectors.get(then.app)
        ?.send(owner.user, {
          action: then.action,
          config: then.config,
          key: id,
          signal: service.lifetime,
          board: { title: run.boardTitle ?? '', address },
          picture: run.picture ? Buffer.from(run.picture) : undefined,
        });
      runs.change(id, { thenStatus: 'sent', thenRef: thenRef ?? null, picture: null, finishedAt: Date.now() });
    } catch (error) {
      if (service.lifetime.aborted) return;
      if (!(error instanceof Refusal)) service.report(`A last step failed: ${(error as Error).stack}`);
      const reason = sentenceOf(error);
      runs.change(id, {
        thenStatus: 'failed',
        thenReason: reason,
        finishedAt: Date.now(),
        mayHaveArrived: Number(error instanceof MaybeSent),
      });
      this.pauseFor(run.automation, reason);
    }
    this.tellEnd(id);
    this.wake(run.automation);
  }

  /** The owner has tapped, or tries again. */
  sendByHand({ user }: Caller, { id, run, again }: AutomationFields<'send'>): AutomationRun {
    const runs = this.service.use(Runs);
    const { then } = readRecord(this.service.use(Automations).find(user, id));
    if (!then) throw new Refusal('This automation no longer has a last step.');
    const row = runs.find(run);
    if (row?.automation !== id || row.status !== 'done' || !row.thenStatus) throw new Refusal('There is nothing to send.');
    if (row.thenStatus === 'sent') throw new Refusal('It has been sent already.');
    if (row.mayHaveArrived && !again) throw new Refusal('It may have arrived already. Look there first.');
    if (!isUnderWay(toRun(row))) void this.send(run);
    return toRun(runs.find(run) as RunRow);
  }
}

interface Drawn {
  readonly itemIds?: readonly string[];
  readonly boardTitle?: string;
  readonly picture?: Buffer;
  readonly credits?: number;
}

/** The place for the result of a run. An event names its own board or space. */
function placeOf({ in: place }: SavedAutomation, { boardId = '', spaceId = '' }: Cause): SavedAutomation['in'] {
  if (place.mode === 'eventboard') return { ...place, mode: 'board', boardId };
  return place.mode === 'eventspace' ? { ...place, mode: 'new', spaceid: spaceId } : place;
}

function endText(record: SavedAutomation, run: RunRow, catalogue: Catalogue): string {
  const { status, thenStatus, boardTitle, reason, thenReason } = run;
  const name = `“${record.name}”`;
  if (status === 'skipped') return '';
  if (status !== 'done') return `${name} did not finish. ${reason}`;
  const { mode, how } = record.in;
  const noun = record.make.noun || withArticle(makeNoun(record, catalogue));
  const isOwnBoard = mode === 'new' || mode === 'eventspace';
  const isAdded = how === 'add' || record.make.build === 'place';
  const added = mode !== 'item' ? `has added ${noun} to` : isAdded ? `has added to ${noun} on` : `has rewritten ${noun} on`;
  const made = `${name} ${isOwnBoard ? 'has made' : added} “${boardTitle}”`;
  if (thenStatus === 'failed') return `${made}, but it was not sent: ${thenReason}`;
  return thenStatus === 'waiting' ? `${made}. It waits for your tap.` : `${made}${thenStatus === 'sent' ? ', and sent it' : ''}.`;
}

/** What the AI calls it, in whatever field its writer has put that. */
function titleOf(what: RunDrawing['what']): string {
  if (what.kind !== 'made') return (what.kind === 'items' && what.title) || '';
  const { data } = what.made;
  const parts = [data, ...Object.values(data).map((value) => (typeof value === 'string' ? parsedJSON(value) : value))].filter(isRecord);
  const titles = parts.flatMap((part) => Object.entries(part).filter(([name]) => /^(?:title|question|\w+Title)$/.test(name)));
  return titles.map(([, title]) => (typeof title === 'string' ? title.trim() : '')).find(Boolean) ?? '';
}
