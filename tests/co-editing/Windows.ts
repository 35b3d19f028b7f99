import { copyFile, mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Page } from 'playwright';
import type { NewProject, QZ_ProjectManager } from '#contract/managers/QZ_ProjectManager.ts';
import type { ProjectRecord, Role } from '#contract/records/ProjectRecord.ts';
import type { SharePermRecord } from '#contract/records/SharingRecord.ts';
import type { UserRecord } from '#contract/records/UserRecord.ts';
import { connectTestClient } from '#service/connectTestClient.ts';
import { findTestPort } from '#service/findTestPort.ts';
import { type RunningService, startService } from '#service/server.ts';
import { soon } from '../harness/patience.ts';
import type { Stage } from './Stage.ts';

/** Editor windows of one project, which a test guides by their `hands`, with a service that can end and come back. */
export class Windows {
  readonly pages: Page[] = [];
  project!: ProjectRecord;
  user!: UserRecord;

  private constructor(
    private readonly stage: Stage,
    private readonly data: string,
    private service: RunningService,
  ) {}

  /** `project` are further fields of the project that all windows open. */
  static async start(stage: Stage, project: Partial<NewProject> = {}): Promise<Windows> {
    const data = await mkdtemp(join(tmpdir(), 'quazel-rooms-'));
    const windows = new Windows(stage, data, await startService({ data, port: await findTestPort(), report: () => {} }));
    await windows.createProject(project);
    return windows;
  }

  get url(): string {
    return this.service.url;
  }

  get managers() {
    return connectTestClient(this.service.url);
  }

  get projects(): QZ_ProjectManager {
    return this.managers.manager<QZ_ProjectManager>('QZ_ProjectManager', this.user);
  }

  /** Another member of the project, who has signed in. */
  async addMember(username: string, role: Exclude<Role, 'Owner'>): Promise<UserRecord> {
    const user = await this.managers.signUp(username);
    await this.projects.addCollaborator(this.user, this.project.id, username, role);
    return user;
  }

  /** The owner gives a member another role, or none. */
  async setRole(username: string, role: Exclude<Role, 'Owner'> | null, sharePerm?: SharePermRecord): Promise<void> {
    const { user, project, projects } = this;
    if (role) await projects.updateCollaborator(user, project.id, username, role, sharePerm);
    else await projects.removeCollaborator(user, project.id, username);
  }

  /** An edit as a service that checks nothing would keep it. */
  logUnchecked(edit: object): void {
    this.service.service.edits.append(this.project.id, { ...edit, writer: crypto.randomUUID(), number: 1 } as never);
  }

  /** A window of the project, each with a browser profile of its own. */
  async open(seed: number, user = this.user): Promise<Page> {
    const { id, company, drawingType } = this.project;
    const page = await this.stage.openWindow({ service: this.service.url, user: JSON.stringify(user), seed: String(seed), drawingType });
    await page.evaluate(({ id, company }) => hands.open(id, company), { id, company });
    this.pages.push(page);
    return page;
  }

  /** The window of the owner, who adds a component of each kind and saves the page. The kind is its id as well. */
  async openWith(kinds: readonly string[], { seed = 1, values = {} } = {}): Promise<Page> {
    const owner = await this.open(seed);
    await owner.evaluate(
      async ({ kinds, values }) => {
        const editor = hands.main.editorController;
        // All in sight: what is far away takes its size when it is drawn.
        for (const cid of kinds) await editor.invokeComponent(cid, 'new_noundo', 0, 0, { values: { cid, ...values }, noselectcomp: true });
        await editor.saveProject();
      },
      { kinds, values },
    );
    return owner;
  }

  /** Opens windows of new members who may edit. `firstSeed` is that of the owner's. */
  async openForEditors(names: readonly string[], firstSeed = 1): Promise<void> {
    for (const name of names) await this.open(firstSeed + this.pages.length, await this.addMember(`${name}@example.com`, 'Editor'));
  }

  /**
   * Waits until every window shows all edits, also those that follow from others. One that still fetches something anew only has them, which
   * is enough for `isFetching`.
   */
  async quiet({ isFetching = false } = {}): Promise<void> {
    const positionOf = (page: Page) =>
      page.evaluate(async () => {
        await hands.drawn();
        return hands.position();
      });
    await soon(async () => {
      const positions = await Promise.all(this.pages.map(positionOf));
      const isQuiet = positions.every(
        ({ isUnderWay, isRenewed, shown }) => !isUnderWay && (isFetching || !isRenewed) && shown === positions[0]?.shown,
      );
      if (!isQuiet) throw new Error(`The windows do not come to rest: ${JSON.stringify(positions)}`);
    });
  }

  states(): Promise<string[][]> {
    return Promise.all(this.pages.map((page) => page.evaluate(() => hands.state())));
  }

  /** The elements of the page that not all windows have, and what `findUnfit` finds in the first of them. */
  async differences(findUnfit: () => string[]): Promise<string[]> {
    await this.quiet();
    const pages = (await this.states()).map(([page = '']) => page.split('><'));
    const unfit = (await this.pages[0]?.evaluate(findUnfit)) ?? [];
    return [...pages.flatMap((page) => page.filter((element, index) => pages.some((other) => other[index] !== element))), ...unfit];
  }

  /** The elements of the first page that the service does not have so. A save that crosses an edit is refused, and tried again a little later. */
  async unsaved(): Promise<string[] | undefined> {
    const saved = (await this.saved('first'))[0]?.data?.split('><') ?? [];
    return (await this.states())[0]?.[0]?.split('><').filter((element, index) => element !== saved[index]);
  }

  /** A page and the project as the service has them. */
  saved(eid: string) {
    const { id, company } = this.project;
    return Promise.all([
      this.projects.getPageData(this.user, id, company, eid, false, null),
      this.projects.getProjectInfoData(company, id),
    ]);
  }

  /** The owner locks the project and unlocks it again. Whoever was at work has all that they had done until then. */
  async lock(): Promise<void> {
    await this.projects.updateReadonlyProject(this.user, { id: this.project.id });
    await this.projects.restoreReadonlyProject(this.user, { id: this.project.id });
  }

  /** What a copy of the project has of a page, with the number of edits that no saved text holds. */
  async copied(eid = 'first'): Promise<[text: string | undefined, unsaved: number | undefined]> {
    const { company } = this.project;
    const newId = crypto.randomUUID();
    await this.projects.duplicate(this.user, company, { id: this.project.id }, newId);
    const page = await this.projects.getPageData(this.user, newId, company, eid, false, null);
    return [page?.data, page?.unsaved?.edits.length];
  }

  /** Ends the service and starts it again at the same address. */
  async restartService(pause = 0): Promise<void> {
    const port = Number(new URL(this.service.url).port);
    await this.service.close();
    await new Promise((resolve) => setTimeout(resolve, pause));
    this.service = await startService({ data: this.data, port, report: () => {} });
  }

  /** Keeps a backup of all data. The answered function ends the service, and starts it again with that, as often as it is called. */
  async backUp(): Promise<() => Promise<void>> {
    const [stored, copy] = ['service.db', 'backup.db'].map((name) => join(this.data, name)) as [string, string];
    await this.service.service.database.copyTo(copy);
    return async () => {
      const port = Number(new URL(this.service.url).port);
      await this.service.close();
      await copyFile(copy, stored);
      this.service = await startService({ data: this.data, port, report: () => {} });
    };
  }

  async end(): Promise<void> {
    await Promise.all(this.pages.map((page) => this.stage.closeWindow(page)));
    await this.service.close();
    await rm(this.data, { recursive: true });
  }

  private async createProject(fields: Partial<NewProject>): Promise<void> {
    this.user = await this.managers.signUp('ada@example.com');
    const data = '<qzproject><page eid="first" pageName="First"></page></qzproject>';
    const project = { id: 'project', title: 'Together', projectType: 'uidrawing', drawingType: 'wireframe', data, ...fields };
    await this.projects.create(this.user, project);
    this.project = await this.projects.getProjectInfoData(this.user.company, project.id);
    await this.projects.savePage(this.user, {
      eid: 'first',
      name: 'First',
      projectid: 'project',
      data: await this.stage.textOfFirstPage(),
    });
  }
}
