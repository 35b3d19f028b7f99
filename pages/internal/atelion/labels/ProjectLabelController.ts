import { QZ_LabelManager } from '#common/managers.ts';
import { tellProblem } from '#common/problems.ts';
import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import { QZ_Project } from '#common/records/QZ_Project.ts';
import { QZ_ProjectLabel } from '#common/records/QZ_ProjectLabel.ts';
import { guidGenerator } from '#common/utils/ids.ts';
import type { MenuAction } from '#common/widgets/menu.ts';
import { notice } from '#common/widgets/notice.ts';
import { confirm } from '#common/widgets/questions.ts';
import {
  builtInLabels,
  type LabelListing,
  longestLabelName,
  mostListed,
  projectIdsOf,
  projectsText,
} from '#contract/records/LabelRecord.ts';
import { addUserLog } from '#subjects/account/user-log.ts';
import { type AnswerForm, openFormDialog } from '#subjects/workspaces/form-dialog.ts';
import type { AtelionController } from '../AtelionController.ts';
import { LabelViews } from './LabelViews.ts';

/** The labels under which the user gathers projects of all workspaces: the built-in ones, then their own. */
export class ProjectLabelController {
  labelCollection: QZ_ProjectLabel[] = [];
  /** The projects with the selected label; undefined until they have loaded. */
  projects?: QZ_Project[];
  hasFailed = false;
  /** More of them come when the list is scrolled to its end. */
  hasMore = false;
  /** How many the end of the list has asked for; 0 while it waits for none. */
  private wanted = 0;
  readonly views: LabelViews;

  constructor(readonly atelion: AtelionController) {
    this.views = new LabelViews(this);
  }

  get ownLabels(): QZ_ProjectLabel[] {
    return this.labelCollection.filter(({ defaultLabel }) => !defaultLabel);
  }

  /** The label whose projects fill the well. */
  get selectedLabel(): QZ_ProjectLabel | undefined {
    return this.labelCollection.find(({ id }) => id === this.atelion.openLabelId);
  }

  /** What is shown stays when the service does not answer. */
  async listLabels(): Promise<void> {
    const { changes, main } = this.atelion;
    const listing = changes.fetch(() => QZ_LabelManager.list(QZ_UserSession.getUser())).then((answer) => this.countProjectsByLabel(answer));
    await Promise.allSettled([listing, this.listProjectsByLabel()]);
    main.redraw();
  }

  /** What lies in the trash shows there, where it can be restored. */
  async selectLabel(id: string): Promise<void> {
    const { atelion } = this;
    if (id === 'trash') return atelion.openAtelionHandler('trash');
    atelion.closeAtelion();
    atelion.openLabelId = id;
    this.projects = undefined;
    this.hasFailed = false;
    this.hasMore = false;
    await this.listLabels();
  }

  /** Lists the next projects when what holds the list has been scrolled to its end. */
  async followScroll({ scrollTop, clientHeight, scrollHeight }: Element): Promise<void> {
    if (!this.hasMore || this.wanted > 0 || scrollTop + clientHeight < scrollHeight - 200) return;
    this.wanted = (this.projects?.length ?? 0) + 1;
    await this.listProjectsByLabel();
    this.wanted = 0;
    this.atelion.main.redraw();
  }

  addProjectToLabel({ id }: QZ_Project, label: QZ_ProjectLabel): Promise<void> | undefined {
    if (label.defaultLabel) return void notice("Cannot assign to 'Default' labels");
    const ids = projectIdsOf(label);
    return ids.includes(id) ? undefined : this.setProjects(label, [...ids, id]);
  }

  removeProjectFromLabel(projectid: string, label: QZ_ProjectLabel): Promise<void> {
    return this.setProjects(
      label,
      projectIdsOf(label).filter((id) => id !== projectid),
    );
  }

  /** Takes the own labels in their new order, which is kept as dates one second apart. */
  sortLabels(labels: QZ_ProjectLabel[]): Promise<void> {
    const now = Date.now();
    for (const [index, label] of labels.entries()) label.createDate = new Date(now + (index + 1) * 1000);
    this.labelCollection = [...this.labelCollection.filter(({ defaultLabel }) => defaultLabel), ...labels];
    return this.save(QZ_LabelManager.updateLabels(this.labelCollection.map(dated)));
  }

  /** Makes a label, for the given project if there is one. */
  addLabel(project?: QZ_Project): Promise<void> {
    return this.askName({ title: 'New label', action: 'Create', running: 'Creating Label...' }, async (name) => {
      const { username: creator, company: clientid } = QZ_UserSession.getUser();
      const made = { id: guidGenerator(), name, creator, clientid, color: '0xCCCCCC', createDate: new Date() };
      const label = Object.assign(new QZ_ProjectLabel(), made, { projects: projectsText(project ? [project.id] : []) });
      await this.atelion.changes.save(QZ_LabelManager.add(dated(label)));
      log('-LATTICO-NEWLABEL-DASHBOARD-', label);
    });
  }

  renameLabel(label: QZ_ProjectLabel): Promise<void> {
    return this.askName({ title: 'Rename label', action: 'Rename', value: label.name }, (name) => {
      const present = this.labelCollection.find(({ id }) => id === label.id) ?? label;
      return this.atelion.changes.save(QZ_LabelManager.update({ ...dated(present), name: name.trim(), former: formerOf(present) }));
    });
  }

  async labelRemoveHandler(label = this.selectedLabel): Promise<void> {
    if (!label) return void notice('No label selected');
    if (label.defaultLabel) return void notice("Cannot remove 'Default' labels");
    const question = `This will only delete the label "${label.name}" and not its projects. Continue?`;
    if (!(await confirm(question, { action: 'Delete', danger: true }))) return;
    const deleted = QZ_LabelManager.deleteLabel(label).then(() => log('-LATTICO-DELLABEL-DASHBOARD-', label));
    this.labelCollection = this.labelCollection.filter(({ id }) => id !== label.id);
    await Promise.all([this.save(deleted), this.atelion.openLabelId === label.id && this.selectLabel('all')]);
  }

  /** The submenu of labels in the menu of a project. */
  menuOf(project: QZ_Project): MenuAction {
    const entry = (label: QZ_ProjectLabel) => {
      const checked = projectIdsOf(label).includes(project.id);
      const run = () => void (checked ? this.removeProjectFromLabel(project.id, label) : this.addProjectToLabel(project, label));
      return { label: label.name, checked, run };
    };
    const add = { label: 'New label…', run: () => void this.addLabel(project) };
    return { label: 'Labels', icon: 'tag', items: [...this.ownLabels.map(entry), 'line', add] };
  }

  private countProjectsByLabel(listing: LabelListing): void {
    const builtIn = Object.entries(builtInLabels).map(([id, { name, counter }]) => ({
      id,
      name,
      defaultLabel: true,
      count: listing[counter],
    }));
    const own = listing.labels.map((label) => ({ ...label, count: label.count ?? projectIdsOf(label).length }));
    this.labelCollection = [...builtIn, ...own].map((label) => Object.assign(new QZ_ProjectLabel(), label));
    // Another window has deleted it.
    if (!this.selectedLabel) this.atelion.openLabelId = '';
  }

  private async listProjectsByLabel(): Promise<void> {
    const { changes, openLabelId: id } = this.atelion;
    if (!id) return;
    // What shows stays.
    const ask = () => listProjects(id, Math.max(this.wanted, this.projects?.length ?? 0));
    const answer = await changes.fetch(ask).catch(() => undefined);
    if (id !== this.atelion.openLabelId) return;
    Object.assign(this, answer);
    this.hasFailed = !this.projects;
  }

  private setProjects(label: QZ_ProjectLabel, ids: string[]): Promise<void> {
    const former = formerOf(label);
    // Those in the trash are among them, and are not counted.
    Object.assign(label, { projects: projectsText(ids), count: label.count + ids.length - projectIdsOf(label).length });
    return this.save(QZ_LabelManager.update({ ...dated(label), former }));
  }

  /** The change shows already. When it fails, the service's labels come back. */
  private async save(call: Promise<unknown>): Promise<void> {
    this.atelion.main.redraw();
    await this.atelion.changes.save(call).catch(tellProblem);
    await this.listLabels();
  }

  private askName(form: Pick<AnswerForm, 'title' | 'action' | 'running' | 'value'>, store: (name: string) => Promise<void>): Promise<void> {
    const run = async (name: string) => {
      if (!name.trim()) throw new Error('Label name cannot be empty');
      if (name.length > longestLabelName) throw new Error(`Label name cannot exceed ${longestLabelName} characters`);
      await store(name);
      await this.listLabels();
    };
    const note = 'Drag projects of any space onto a label to gather them. Only you see your labels.';
    return openFormDialog({ ...form, note, label: 'Name', run });
  }
}

/** One that changes meanwhile may come twice. */
async function listProjects(labelId: string, atLeast: number): Promise<{ projects: QZ_Project[]; hasMore: boolean }> {
  const found = new Map<string, QZ_Project>();
  for (let start = 0; ; ) {
    const part = await QZ_LabelManager.listProjects(QZ_UserSession.getUser(), labelId, start);
    for (const project of part) found.set(project.id, new QZ_Project().cast(project));
    start += part.length;
    const hasMore = part.length === mostListed;
    if (!hasMore || start >= atLeast) return { projects: [...found.values()], hasMore };
  }
}

const dated = (label: QZ_ProjectLabel) => ({ ...label, createDate: label.createDate ?? new Date() });

/** By it the service tells what this window changes from what another one has. */
const formerOf = ({ name, projects }: QZ_ProjectLabel) => ({ name, projects });

const log = (type: string, { id, name }: QZ_ProjectLabel) => addUserLog(type, JSON.stringify({ labelID: id, labelName: name }));
