/*
 * Holds the state of an open design file and carries out what the user does to its versions,
 * notes, status and background. Most edits follow one path: the record in memory is altered, a
 * manager call starts, and `change` waits for it through `save` and announces the result to the
 * members. Fresh records come in through `fetch` and `take`, which replaces the whole file, so a
 * version object held across an await may no longer be the one on show. What belongs to this user
 * alone, such as typed notes or a private background, is kept beside the file.
 */
import { QZ_DesignFileManager } from '#common/managers.ts';
import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import { QZ_DesignFile, QZ_DesignFileVersion } from '#common/records/design-files.ts';
import { keepLostWords } from '#common/widgets/lost-words.ts';
import { confirm } from '#common/widgets/questions.ts';
import type { DesignFileRecord } from '#contract/records/DesignFileRecord.ts';
import { recordActivity } from '../notices/activity.ts';
import { announceChange } from './announce.ts';
import { OpenItem } from './OpenItem.ts';
import { CommentsController } from './review/CommentsController.ts';
import { Comparison } from './viewers/Comparison.ts';

const user = QZ_UserSession.getUser();

/** The controller of an open design file: its versions, and what the user does to them. */
export class DesignFilesController extends OpenItem<DesignFileRecord> {
  /**
   * An empty file until `take` brings the first record, so that the getters need no check for a
   * missing one.
   */
  selectedDesignFile = new QZ_DesignFile();
  /** The comparison, in compare mode. */
  comparison?: Comparison;
  /**
   * The id of the version whose title is being edited; empty for none.
   */
  versionIdOnEdit = '';
  /** What the user has typed as the notes of the shown version; until then the box follows what others write. */
  notesOnEdit?: string;
  /** On a phone it would leave the file no room. */
  showsSide = !matchMedia('(width <= 700px)').matches;
  readonly designfileCommentsController: CommentsController = new CommentsController(this);

  /**
   * The id that was last asked for. Its version may be gone, so read `selectedDesignFileVersion`
   * instead, which falls back to the master and then to a blank version.
   */
  private shownId = '';
  /** The background chosen by a user who may not change it for all, until somebody else does. */
  private ownBackground?: string;

  /** The master stands in for a version that is gone. */
  get selectedDesignFileVersion(): QZ_DesignFileVersion {
    const { masterfileid } = this.selectedDesignFile;
    return this.getVersionById(this.shownId) ?? this.getVersionById(masterfileid ?? '') ?? new QZ_DesignFileVersion();
  }

  /** "transparent", "default" or a colour. */
  get background(): string {
    const { color } = this.selectedDesignFile.optionsJSON as { color?: unknown };
    // The options are parsed data of unknown shape: a colour that is no string counts as none.
    return this.ownBackground ?? (typeof color === 'string' ? color : 'transparent');
  }

  getVersionById(id: string): QZ_DesignFileVersion | undefined {
    return this.selectedDesignFile.versions.find((version) => version.id === id);
  }

  openVersion(id: string): void {
    // Typed notes and an open thread belong to one version. Opening the version that already shows
    // keeps them.
    if (id !== this.shownId) {
      this.designfileCommentsController.closeThread();
      this.notesOnEdit = undefined;
    }
    this.shownId = id;
    this.versionIdOnEdit = '';
    this.redraw();
  }

  changeVersion(isLeft = false): void {
    // Stepping would pull the version from under a title, notes or a comment being written, or out
    // of a comparison.
    if (this.versionIdOnEdit || this.notesOnEdit !== undefined || this.comparison) return;
    if (this.designfileCommentsController.commentEditEnabled) return;
    // `sort` counts from 1 and the index from 0. From the second version, left gives 2 - 1 - 1 = 0
    // and right gives 2. Beyond either end there is no version, and nothing happens.
    const target = this.selectedDesignFile.versions[this.selectedDesignFileVersion.sort - 1 + (isLeft ? -1 : 1)];
    if (target) this.openVersion(target.id);
  }

  /** Ends compare mode and comment mode. */
  displayViewMode(): void {
    this.comparison = undefined;
    this.designfileCommentsController.closeCommentMode();
  }

  compareVersionsHandler(): void {
    this.displayViewMode();
    this.comparison = new Comparison(this);
  }

  editVersionHandler(id: string): void {
    if (!this.canUserModify) return;
    this.displayViewMode();
    this.openVersion(id);
    // Has to come after `openVersion`, which clears this id.
    this.versionIdOnEdit = id;
  }

  /** An empty title changes nothing. */
  async saveEditVersionHandler(text: string): Promise<void> {
    // Looked up before the id is cleared in the next step, or there would be no version to rename.
    const version = this.getVersionById(this.versionIdOnEdit);
    this.versionIdOnEdit = '';
    this.redraw();
    if (!version || !text.trim() || text.trim() === version.version) return;
    version.version = text.trim();
    const call = QZ_DesignFileManager.updateVersionTitle(user, this.project.spaceId, version);
    await this.change('atelion_updatedesignfileversiontitle', call, () => ({ designFileVersion: plain(version) }));
  }

  editNotesHandler(): void {
    if (this.canUserModify) this.displayViewMode();
  }

  /** Notes that could not be saved stay in their box. */
  async saveNotesHandler(): Promise<void> {
    // The version is held from here on, because the selection can change while the save is under
    // way.
    const { project, notesOnEdit: notes, selectedDesignFileVersion: version } = this;
    // Cleared before the save, so that whatever is found here afterwards was typed in the
    // meantime.
    this.notesOnEdit = undefined;
    if (notes === undefined || notes === version.notes) return;
    version.notes = notes;
    const isSaved = await this.change(
      'atelion_updatedesignfilenotes',
      QZ_DesignFileManager.updateNotes(user, project.spaceId, version),
      () => ({
        designFileVersion: plain(version),
        activity: this.record(['update', project.id, 'notes', notes]),
      }),
    );
    if (isSaved) return;
    // `??=` puts the unsaved notes back unless the user has begun new ones by then. If the version
    // itself is gone there is no box to return to, and the words go to `keepLostWords`.
    if (version.id === this.selectedDesignFileVersion.id) this.notesOnEdit ??= notes;
    else if (!this.getVersionById(version.id)) keepLostWords(versionGone, notes);
  }

  async updateVersionSortingOrder(from: number, to: number): Promise<void> {
    if (!this.canUserModify || this.comparison) return;
    const { versions } = this.selectedDesignFile;
    // The inner `splice` runs first, so `to` counts in the list without the moved version: moving
    // 0 to 2 in A, B, C gives B, C, A, which are then numbered 1, 2, 3.
    versions.splice(to, 0, ...versions.splice(from, 1));
    for (const [index, version] of versions.entries()) version.sort = index + 1;
    const call = QZ_DesignFileManager.updateVersionSortingOrder(user, this.project.spaceId, versions.map(plain));
    await this.change('atelion_sortdesignfileversion', call);
  }

  async makeMaster(version: QZ_DesignFileVersion): Promise<void> {
    const { spaceId } = this.project;
    await this.change('atelion_updatedesignfilemaster', QZ_DesignFileManager.updateMasterVersion(user, spaceId, version), () => ({
      spaceId,
    }));
  }

  async deleteVersion(version: QZ_DesignFileVersion): Promise<void> {
    const detail = 'Its notes and comments go with it, and cannot be brought back.';
    // The question must come before the manager call, as making that call already starts the
    // deletion.
    if (!(await confirm(`Delete “${version.version}”?`, { action: 'Delete', detail, danger: true }))) return;
    const call = QZ_DesignFileManager.deleteVersion(user, this.project.spaceId, version);
    await this.change('atelion_deletedesignfileversion', call, () => ({ designFileVersion: plain(version) }));
  }

  async changeStatusHandler(status: string): Promise<void> {
    const { id, spaceId } = this.project;
    // `Object.assign` alters the shown file itself, so the new status is in place before the
    // service has answered.
    const file = Object.assign(this.selectedDesignFile, { id, status });
    await this.change('atelion_updatedesignfilestatus', QZ_DesignFileManager.updateStatus(user, spaceId, file));
  }

  async changeImagePreviewBackground(color: string, toSave = true): Promise<void> {
    // A colour that is merely tried out, or chosen without the right to modify, stays in this
    // window. A saved one clears the private colour, which would otherwise hide it.
    const isSaved = toSave && this.canUserModify;
    this.ownBackground = isSaved ? undefined : color;
    this.redraw();
    if (!isSaved) return;
    const { id, spaceId } = this.project;
    // The other options are spread in first, so that saving a colour does not wipe them.
    const options = JSON.stringify({ ...this.selectedDesignFile.optionsJSON, color });
    const file = Object.assign(this.selectedDesignFile, { id, options });
    await this.change('atelion_updatedesignfileoptions', QZ_DesignFileManager.updateOptions(user, spaceId, file));
  }

  /** Saves, and then tells the members under `cmd`, with these fields beside the file. */
  change(cmd: string, call: Promise<unknown>, fields: () => object = () => ({})): Promise<boolean> {
    // `fields` is a function so that its values are read when the notice is made. For notes it
    // also records the activity, which must not happen before that.
    return this.save(call, () => {
      const designFile = { ...this.selectedDesignFile, versions: this.selectedDesignFile.versions.map(plain) };
      return announceChange(cmd, this.project.id, { designFile, ...fields() });
    });
  }

  /** An entry of the workspace's activity. */
  record(operation: string[]): ReturnType<typeof recordActivity> {
    const { project } = this;
    return recordActivity(operation, { id: project.spaceId, title: '', clientid: project.company }, project);
  }

  protected fetch(): Promise<DesignFileRecord> {
    return QZ_DesignFileManager.getDesignFile(user, this.project.id);
  }

  protected take(record: DesignFileRecord): void {
    // Compares with the old file, so it has to run before the next step replaces it. Changed
    // options end the private background.
    if (record.options !== this.selectedDesignFile.options) this.ownBackground = undefined;
    this.selectedDesignFile = new QZ_DesignFile().cast(record);
    // The getter already looks in the new file: if the shown version was deleted, this is the
    // master's id. The notes are then let go before `shownId` moves on.
    const { id } = this.selectedDesignFileVersion;
    if (id !== this.shownId) this.leaveNotes();
    this.shownId = id;
    if (!this.getVersionById(this.versionIdOnEdit)) this.versionIdOnEdit = '';
    this.comparison?.dropLostVersions();
  }

  /** Leaves notes that were written on a version that is gone: the next letters are not meant for the one that shows instead. */
  private leaveNotes(): void {
    // The notes are cleared before the box loses focus, so a save set off by that finds nothing to
    // write to the wrong version.
    const { notesOnEdit: notes } = this;
    this.notesOnEdit = undefined;
    if (notes === undefined) return;
    document.querySelector<HTMLElement>('.design-side [aria-label="Notes"]')?.blur();
    keepLostWords(versionGone, notes);
  }
}

const versionGone = 'This version was deleted.';

/** Comments do not travel with every notice. */
const plain = (version: QZ_DesignFileVersion) => ({ ...version, comments: [] });
