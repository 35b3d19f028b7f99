import './build.css';
import { QZ_BuildFileModeManager } from '#common/managers.ts';
import { problemText, tellProblem } from '#common/problems.ts';
import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import { copyToClipBoard4 } from '#common/utils/clipboard.ts';
import { display_ActionIndicator } from '#common/utils/notices.ts';
import { alert, confirm } from '#common/widgets/questions.ts';
import { type CodeType, codeTypeFor } from '#contract/code-types.ts';
import type { CodeFileRecord, CodeMetadata } from '#contract/records/CodeFileRecord.ts';
import type { EditorController } from '../../canvas/EditorController.ts';
import { isGroup } from '../../model/PropertyStore.ts';
import type { QZ_Page } from '../../model/QZ_Page.ts';
import { writeLibrary } from '../../model/saved/copy-document.ts';
import { CodeFileList } from './CodeFileList.ts';
import { CodeRoom } from './CodeRoom.ts';
import { type Conversion, convertComponents, convertPage } from './convert-dialog.ts';
import { getFontsFromXML, outlineOfComponents } from './outline.ts';
import { smallPicture } from './preview.ts';

/** A file that the AI writes for this window, or the reason why it does not. */
interface Writing {
  readonly problem?: string;
  readonly ending?: AbortController;
}

export const longestFileName = 200;

/** The code of the project's pages, `qz_main.buildController`. */
export class BuildController {
  readonly list: CodeFileList;
  selectedFile: string | undefined;
  /** Is kept for as long as the window is open. */
  selectedConvertType: CodeType | undefined;
  /** Why there is no list. */
  problem: string | undefined;
  private readonly room: CodeRoom;
  private readonly writing = new Map<string, Writing>();
  /** How far the code of each file is that the AI writes, for whomever. */
  private readonly parts = new Map<string, string>();
  /** The code of each revision that was shown. */
  private readonly codes = new Map<string, Promise<string>>();

  constructor(readonly editor: EditorController) {
    const { id = '', company = '' } = editor.projectObj ?? {};
    this.room = new CodeRoom(this);
    this.list = new CodeFileList(QZ_BuildFileModeManager, { user: QZ_UserSession.getUser(), project: { id, company } }, () => this.show());
  }

  get canEdit(): boolean {
    return this.editor.EDITOR;
  }

  // The mode

  enter(): void {
    this.editor.enterMode('build');
    this.refresh();
  }

  leave(): void {
    if (this.editor.CURRENTMODE !== 'build') return;
    this.room.closePreview();
    this.editor.leaveMode();
  }

  draw(): unknown {
    return this.room.draw();
  }

  refresh(): void {
    if (this.editor.CURRENTMODE !== 'build') return;
    this.problem = undefined;
    void this.list.refresh().catch((error) => {
      if (!this.list.isLoaded) this.problem = problemText(error);
      this.editor.redraw();
    });
  }

  /** What is on view may have gone, and then the file at the foot of the list takes its place. */
  private show(): void {
    if (!this.list.find(this.selectedFile)) this.selectedFile = this.list.entries[0]?.id;
    for (const id of this.parts.keys()) if (!this.isWriting(id)) this.parts.delete(id);
    this.room.follow();
    this.editor.redraw();
  }

  viewFile(id: string): void {
    this.selectedFile = id;
    this.show();
  }

  // What is converted

  /** The selection, from its menu. */
  async exportCode(): Promise<void> {
    const { editor } = this;
    if (!(await this.mayExport())) return;
    const { page, selectedItems } = editor;
    const members = selectedItems.flatMap((item) => (isGroup(item) ? (page?.groupManager.componentsOf([item]) ?? []) : item));
    if (!page || members.length === 0) return;
    const items = editor.withContents(selectedItems);
    const components = page.groupManager.componentsOf(items);
    const asked = convertComponents(this, members.length);
    // The picture is drawn while the user chooses; the code does without it if that fails.
    const picture = this.drawSelection().catch(() => '');
    const chosen = await asked;
    if (!chosen) return;
    const compimageurl = await picture;
    const compxml = writeLibrary(items, page);
    const ordered = page.childComponents.data.filter((each) => components.includes(each));
    await this.convert(chosen, 'partpage', null, {
      compxml,
      compimageurl,
      pageFonts: getFontsFromXML(compxml),
      ...outlineOfComponents(ordered),
    });
  }

  /** Goes with the file, so that everybody sees it for as long as that is there. */
  private async drawSelection(): Promise<string> {
    const picture = await (await this.editor.use('exportController'))?.drawSelection(1);
    return picture instanceof Blob ? smallPicture(picture, 480) : (picture ?? '');
  }

  /** A whole page, which the user chooses. */
  async convertPage(): Promise<void> {
    const chosen = (await this.mayExport()) && (await convertPage(this));
    if (!chosen) return;
    const { page } = chosen;
    await this.editor.loadPage(page);
    const pagexml = page.formXML();
    const shown = [...this.editor.mastersOf(page)].reverse().concat(page);
    await Promise.all(shown.map((each) => this.editor.loadPage(each)));
    const components = shown.flatMap(({ childComponents }) => childComponents.data);
    const made = outlineOfComponents(components, page.backgroundColor);
    await this.convert(chosen, 'fullpage', page, { pagexml, pageimageurl: page.pictureURL, pageFonts: getFontsFromXML(pagexml), ...made });
  }

  /** The user goes on with the canvas, where the menu of a selection has the rest. */
  pickComponents(): void {
    void this.editor.switchMode();
    display_ActionIndicator('Select components, and choose “Export to code” in their menu', 6000);
  }

  private async convert(
    { type, version, filename }: Conversion,
    importtype: CodeFileRecord['importtype'],
    page: QZ_Page | null,
    made: CodeMetadata,
  ): Promise<void> {
    const id = crypto.randomUUID();
    const metadata: CodeMetadata = { convertType: type.id, version, extension: type.format, ...made };
    const file = { id, importtype, pageid: page?.eid ?? null, name: filename, metadata: JSON.stringify(metadata) };
    try {
      if (this.editor.CURRENTMODE !== 'build') await this.editor.switchMode(this.editor.modes.find(({ id }) => id === 'qzNavBuildBtn'));
      await this.list.create(file);
      this.viewFile(id);
      // The service keeps what was last converted to with the order.
      void this.list.arrange((entries) => [...entries], type.id).catch(tellProblem);
      await this.write(id);
    } catch (error) {
      tellProblem(error);
    }
  }

  /** What the user of these components most likely wants, until they have chosen something. */
  get convertType(): CodeType {
    this.selectedConvertType ??= codeTypeFor(qz_main.componentList?.currentCategoryObj?.name);
    return this.selectedConvertType;
  }

  // What the AI writes

  /** Perhaps for somebody else. */
  isWriting(id: string): boolean {
    return this.canCancel(id) || this.list.writing.includes(id);
  }

  canCancel(id: string): boolean {
    return this.writing.get(id)?.ending !== undefined;
  }

  /** What there is of the code that the AI writes. */
  partOf(id: string): string {
    return this.parts.get(id) ?? '';
  }

  problemOf(id: string): string | undefined {
    return this.writing.get(id)?.problem;
  }

  /** The AI writes the file, or writes it anew. Meanwhile the user may look at other files. */
  async write(id: string): Promise<void> {
    const { rtc } = qz_main;
    if (!rtc || !this.canEdit || this.isWriting(id)) return;
    const ending = new AbortController();
    this.writing.set(id, { ending });
    this.show();
    try {
      rtc.checkCredits();
      await rtc.askAI('convertdesign2code', { fileid: id, data: { prompt: '' } }, `code:${id}`, ending.signal);
      this.writing.delete(id);
      await this.list.refresh();
    } catch (error) {
      const problem = ending.signal.aborted || (error as Error).name === 'AbortError' ? undefined : (error as Error).message;
      this.writing.set(id, problem ? { problem } : {});
    }
    this.show();
  }

  cancel(id: string): void {
    this.writing.get(id)?.ending?.abort();
  }

  showPart(id: string, text: string): void {
    this.parts.set(id, text);
    if (id === this.selectedFile) this.editor.redraw();
  }

  // What a file is good for

  codeOf({ id, revid }: CodeFileRecord): Promise<string> {
    const key = `${id} ${revid}`;
    const { user, project } = this.place;
    const code = this.codes.get(key) ?? QZ_BuildFileModeManager.downloadBuildFile(user, project.id, project.company, id, revid);
    this.codes.set(key, code);
    code.catch(() => this.codes.delete(key));
    return code;
  }

  async rename(file: CodeFileRecord, text: string): Promise<boolean> {
    const name = text.trim();
    const refusal = !name ? 'File name cannot be empty' : name.length > longestFileName && 'File name cannot exceed 200 characters';
    if (refusal) {
      await alert(refusal);
      return false;
    }
    await this.list.rename(file.id, name).catch(tellProblem);
    return true;
  }

  async delete(file: CodeFileRecord): Promise<void> {
    if (!(await confirm(`Delete this code file '${file.name}' permanently?`, { action: 'Delete', danger: true }))) return;
    this.cancel(file.id);
    await this.list.delete(file.id).catch(tellProblem);
  }

  /** Gives the code of a file to what takes it out of the project, if the user may export. */
  async exportFile(file: CodeFileRecord, use: (file: CodeFileRecord, code: string) => Promise<unknown>): Promise<void> {
    if (await this.mayExport()) await use(file, await this.codeOf(file));
  }

  /** What is selected in the code. */
  async copyPart(text: string): Promise<void> {
    if (await this.mayExport()) await copyToClipBoard4(text);
  }

  /** Tells the user when not. */
  private async mayExport(): Promise<boolean> {
    return (await this.editor.use('exportController'))?.mayExport() ?? false;
  }

  private get place() {
    const { id = '', company = '' } = this.editor.projectObj ?? {};
    return { user: QZ_UserSession.getUser(), project: { id, company } };
  }
}

declare global {
  interface QZ_Main {
    buildController?: BuildController;
  }
}
