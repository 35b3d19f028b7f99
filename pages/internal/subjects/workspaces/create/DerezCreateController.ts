import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import type { QZ_Atelion } from '#common/records/QZ_Atelion.ts';
import type { QZ_Project } from '#common/records/QZ_Project.ts';
import { requireAI } from '#common/utils/ai.ts';
import { pickFiles } from '#common/utils/pick-files.ts';
import { alert } from '#common/widgets/questions.ts';
import { boardMode } from '#contract/store.ts';
import { mintKey } from '../../account/window-key.ts';
import type { ProjectFileKind } from '../../files/kinds.ts';
import { createSpace } from '../spaces.ts';
import { type ConvertKind, experienceConvertKinds, validateExperienceFile } from './ai/convert-kinds.ts';
import { keepStart, refusalOfWish, type StartWish } from './ai/keep-start.ts';
import { type SetupKind, setupStarts } from './ai/setup-starts.ts';
import { CreateDialog, type CreateSection } from './CreateDialog.ts';
import { createProject } from './create-project.ts';
import { KitListing, PowerupListing, SiteMapListing, StartTemplateListing } from './listings.ts';
import { siteMapFrame } from './site-maps.ts';
import { blankBoard, blankWireframe, type Start } from './starts.ts';

/** What a workspace is called that is made for a first project. */
const firstSpace = 'Atelion';

/** The window in which projects are created, as far as the dialogs use it. */
export interface CreateHost {
  /** The user's workspaces, in their order. */
  spaces(): readonly QZ_Atelion[];
  /** The workspace that the user chooses also takes files and what is made elsewhere. Without it only an open one does. */
  readonly takesAllAnywhere?: true;
  /** The open workspace, which takes every new project; without one the user chooses. */
  openSpace(): QZ_Atelion | null;
  /** The `key` of its window, where that is to begin with something. */
  openProject(project: QZ_Project, key?: string): Promise<void>;
  /** Makes a workspace, for a list that wants more than the notice of a new one. */
  createSpace?(title: string): Promise<QZ_Atelion>;
  /** Makes a file of this machine instead. */
  createFile?(title: string, start: Start): Promise<void>;
}

declare global {
  interface QZ_Main {
    derezCreateController?: DerezCreateController;
  }
}

/** Creates projects of the service in every way. Each answers the project, or nothing when the user gives up. */
export class DerezCreateController {
  private dialog?: CreateDialog;
  private readonly redraw = () => this.dialog?.redraw();

  /** The listings, which last as long as the page. */
  readonly listings = {
    kits: new KitListing(this.redraw),
    wireframes: new StartTemplateListing('new', this.redraw),
    sitemaps: new SiteMapListing(this.redraw),
    boards: new StartTemplateListing(boardMode, this.redraw),
    powerups: new PowerupListing(this.redraw),
  };

  constructor(readonly host: CreateHost) {}

  openCreateDialog(section: CreateSection = 'blank', start: Start = blankWireframe): Promise<QZ_Project | undefined> {
    return this.show(new CreateDialog(this, start, section));
  }

  /** Only asks for the name and the place of what is chosen already. */
  openNewProjectScreen(start: Start): Promise<QZ_Project | undefined> {
    return this.show(new CreateDialog(this, start));
  }

  get isOpen(): boolean {
    return this.dialog !== undefined;
  }

  createBlankWireframeProject(title: string): Promise<QZ_Project | undefined> {
    return this.createDirectly(blankWireframe, title);
  }

  createBlankMindcoveProject(title: string): Promise<QZ_Project | undefined> {
    return this.createDirectly(blankBoard, title);
  }

  /** A board named after a persona of the library, who works on it. */
  launchMindcoveWithConceptBuilder(id: string, name: string): Promise<QZ_Project | undefined> {
    return this.createDirectly({ ...blankBoard, opening: { words: '', persona: id } }, name);
  }

  /** A board of the user's own company that shows what the project does, which stays unchanged. */
  async launchMindcoveFromSitemap(project: QZ_Project): Promise<QZ_Project> {
    const { company } = QZ_UserSession.getUser();
    const start = { ...blankBoard, components: await siteMapFrame(project) };
    const own = this.offeredSpaces('board').filter(({ clientid }) => !clientid || clientid === company);
    const space = own.find(({ id }) => id === project.spaceId) ?? own[0] ?? (await (this.host.createSpace ?? createSpace)(firstSpace));
    return this.create(start, project.title, space);
  }

  /** A board on which the AI drafts a persona first, for these words if there are any. */
  launchMindcoveWithConceptBuilderGenerate(seedPrompt: string): Promise<QZ_Project | undefined> {
    return this.createDirectly({ ...blankBoard, opening: { words: seedPrompt, dialog: 'conceptbuildergen' } }, '');
  }

  /** An empty board that opens with what is to be set up. */
  launchMindcoveWithStartDialog(kind: SetupKind): Promise<QZ_Project | undefined> {
    return this.createDirectly({ ...blankBoard, opening: { words: '', dialog: setupStarts[kind].dialog } }, '');
  }

  /** The workspaces that a project of this kind can go to. The default one takes wireframes only. */
  offeredSpaces(kind: ProjectFileKind): QZ_Atelion[] {
    const mayTake = ({ id, builtIn, isdeleted, permissionType }: QZ_Atelion) =>
      !isdeleted && (builtIn ? id === 'default' && kind === 'wire' : permissionType !== 'Reviewer');
    const open = this.host.openSpace();
    return open && mayTake(open) ? [open] : this.host.spaces().filter(mayTake);
  }

  /**
   * Makes the project and opens it; where no workspace can take it, one is made first. Rejects with the reason, also when the user has given up
   * while a file was read or sent.
   */
  async create(start: Start, title: string, space = this.offeredSpaces(start.kind)[0], signal?: AbortSignal): Promise<QZ_Project> {
    // If no model could answer, this rejects, and there is no project either.
    const key = start.wish ? await keepStart(start.wish) : start.opening && (await mintKey(start.opening));
    signal?.throwIfAborted();
    const project = await createProject(start, title, space ?? (await (this.host.createSpace ?? createSpace)(firstSpace)));
    await this.host.openProject(project, key);
    return project;
  }

  /**
   * Makes a project whose assistant begins with these words and this file. It goes where any new project would: the user is asked where that
   * is not clear, or a workspace would have to be made for it. What keeps it from being made stands in the dialog, with the wish.
   */
  async startWithAI(
    wish: StartWish,
    { start = blankBoard, title = '' }: { start?: Start; title?: string } = {},
  ): Promise<QZ_Project | undefined> {
    // Enter was pressed twice.
    if (this.isOpen) return undefined;
    const refusal = refusalOfWish(wish);
    if (refusal) await alert(refusal);
    if (refusal || !requireAI()) return undefined;
    const dialog = new CreateDialog(this, { ...start, wish }, undefined, title);
    const made = this.show(dialog);
    const [place, other] = this.offeredSpaces(start.kind);
    const open = this.host.openSpace();
    // The default workspace is nobody else's.
    const isClear = place && !other && (!open || place === open || place.id === 'default');
    if (isClear) void dialog.create();
    return made;
  }

  /** Has a board made of a file. False where that cannot be, which the user has read. */
  async runExperienceConvert(kind: ConvertKind, given: File, instructions = ''): Promise<boolean> {
    const file = await validateExperienceFile(kind, given);
    if (!file) return false;
    void this.startWithAI({ words: instructions.trim() || experienceConvertKinds[kind].prompt, file });
    return true;
  }

  async convertFileFromMenu(kind: ConvertKind): Promise<boolean> {
    const [file] = await pickFiles({ accept: experienceConvertKinds[kind].accept });
    return file !== undefined && this.runExperienceConvert(kind, file);
  }

  /** Creates a project without a dialog, unless there are several workspaces to choose from: the first may be shared with others. */
  createDirectly(start: Start, title: string): Promise<QZ_Project | undefined> {
    return this.offeredSpaces(start.kind).length > 1
      ? this.show(new CreateDialog(this, start, undefined, title))
      : this.create(start, title);
  }

  private async show(dialog: CreateDialog): Promise<QZ_Project | undefined> {
    if (this.dialog) return undefined;
    this.dialog = dialog;
    const project = await dialog.open();
    this.dialog = undefined;
    return project;
  }
}
