import './brand-kits.css';
import { html, nothing } from 'lit';
import { icon } from '#common/icons.ts';
import { tellProblem } from '#common/problems.ts';
import { QZ_Image } from '#common/records/QZ_Image.ts';
import { fetchFromService } from '#common/remote.ts';
import type { Point } from '#common/utils/geometry.ts';
import { display_ActionIndicator } from '#common/utils/notices.ts';
import { colorSets } from '#common/widgets/fields/color-picker.ts';
import { type BrandKit, type BrandLogo, colorRoles } from '#contract/brand-kits.ts';
import type { LibraryItem, LibraryPack } from '#editor/components/library/LibraryProvider.ts';
import type { AskedRequest } from '#editor/generating/asking.ts';
import type { QZ_Component } from '#editor/model/QZ_Component.ts';
import type { OtherTab } from '#subjects/skills/SkillHost.ts';
import { loadOutputTypes, outputTypesFor, type Skill } from '#subjects/skills/skill.ts';
import type { BoardController } from '../../canvas/BoardController.ts';
import { type AppliedKit, appliedKit, brandFields, kitWords, logoFields } from './applied-kit.ts';
import { brandCall } from './brand-call.ts';
import { KitManager } from './KitManager.ts';
import type { KitTarget } from './KitTarget.ts';
import { limitNote } from './limit-note.ts';
import { type BrandPayload, brandItems, brandPack, colourCards, kitColors, takesPictures } from './palette.ts';

/** The brand kits of a board: who has them, where they are applied, and what they add there. */
export class QZ_BrandKits {
  /** The kits in the order of their names. */
  kits: readonly BrandKit[] = [];
  canManage = false;
  /** Whether the kits have been listed once. */
  loaded = false;
  /** The applied kits by the id of the component whose prompt has them. */
  readonly applied = new Map<string, AppliedKit>();
  /** The kit of the conversation with Veka. */
  vekaKit: AppliedKit | null = null;
  private answered: { readonly id?: string | undefined; readonly logo?: QZ_Image | undefined } = {};
  private readonly placed = new Map<string, Promise<QZ_Image>>();

  constructor(readonly editor: BoardController) {
    qz_main.rtc?.joins.push((asked, prompt) => (prompt === 'chat' ? this.decorateVekaQuery(asked) : this.decoratePrompt(prompt, asked)));
  }

  /** Whether there are kits here. They belong to the service: a project file has none. */
  available(): boolean {
    return !qz_main.FILEMODE && qz_main.rtc !== undefined;
  }

  async load(): Promise<readonly BrandKit[]> {
    if (this.available()) {
      const { kits = [], canManage } = await brandCall('list', { projectid: this.projectId });
      this.kits = kits;
      this.canManage = canManage;
      void this.syncApplied();
    }
    this.loaded = true;
    return this.kits;
  }

  kitById(id: string): BrandKit | undefined {
    return this.kits.find((kit) => kit.id === id);
  }

  /** A kit that has been saved. */
  keepKit(kit: BrandKit): void {
    const others = this.kits.filter(({ id }) => id !== kit.id);
    this.kits = [...others, kit].sort((one, other) => compare(one.name.toLowerCase(), other.name.toLowerCase()));
    this.followKits();
  }

  dropKit(id: string): void {
    this.kits = this.kits.filter((kit) => kit.id !== id);
    this.followKits();
  }

  /** An open library lists their logos. */
  private followKits(): void {
    void this.syncApplied();
    void qz_main.framePaletteController?.refresh();
  }

  // Logos

  get mayPlaceLogos(): boolean {
    return this.editor.rights.mayUpload;
  }

  /** The picture of a logo in this project. One that somebody has deleted from the library meanwhile is brought there again. */
  async placeLogo(kit: BrandKit, logo: BrandLogo): Promise<QZ_Image> {
    const key = `${this.projectId}:${logo.id}`;
    const known = await this.placed.get(key)?.catch(() => undefined);
    if (known && (await isThere(known))) return known;
    const placing = brandCall('place', { kitId: kit.id, logoId: logo.id, projectid: this.projectId }).then(({ image }) => {
      const { imageController } = qz_main;
      imageController?.refresh();
      return new QZ_Image().cast({ ...image });
    });
    this.placed.set(key, placing);
    return placing;
  }

  /** Builds a kit for use. A user who may add no pictures to this project has it without the logos. */
  buildApplied(kit: BrandKit): Promise<AppliedKit> {
    return appliedKit(kit, this.mayPlaceLogos ? (logo) => this.placeLogo(kit, logo) : undefined);
  }

  // The library panel

  /** Nobody waits long for it. */
  async palettePack(): Promise<LibraryPack | undefined> {
    const wait = new Promise<void>((resolve) => setTimeout(resolve, 1500));
    if (!this.loaded) await Promise.race([this.load().catch(() => {}), wait]);
    return this.loaded && this.available() ? brandPack(this.kits) : undefined;
  }

  paletteItems(component: QZ_Component, query: string): readonly LibraryItem[] {
    return takesPictures(component) ? brandItems(this.kits, component, query) : [];
  }

  colourCards(query = ''): readonly LibraryItem[] {
    return this.available() ? colourCards(this.kits, query) : [];
  }

  /** Puts a logo into a frame, at a point of the board or where the user sees it, or does what else the item says. */
  async handlePaletteItem(component: QZ_Component, payload: BrandPayload, at?: Readonly<Point>): Promise<void> {
    const kit = this.kitById(payload.brandKit);
    if (!kit || !takesPictures(component)) return;
    if (payload.brandView) {
      await this.openManager({ viewed: kit.id });
      return;
    }
    if (payload.brandColors) {
      await component.applyKitColors?.(colorRoles(kitColors(kit)));
      return;
    }
    const logo = kit.logos.find(({ id }) => id === payload.brandLogo);
    try {
      if (logo) component.addPictureFromPalette(await this.placeLogo(kit, logo), at?.x, at?.y);
    } catch (error) {
      tellProblem(error);
    }
  }

  /** Opens the kits in the skills library. Answers the skill that the user has picked there instead, if any. */
  async openManager({
    target = this.chat,
    ...options
  }: {
    target?: KitTarget;
    viewed?: string;
    createsNew?: boolean;
  } = {}): Promise<Skill | undefined> {
    const skills = await this.editor.use('aiManagerController');
    const skill = await skills?.openSkillsForIntake?.(this.tabFor(target, { isFirst: true, ...options }));
    if (skill && target === this.chat) (await this.editor.use('hvoController'))?.applySkill(skill);
    return skill;
  }

  // The colour picker

  /** Offers the colours of the kits in every colour picker. */
  async offerColors(): Promise<void> {
    await this.list();
    colorSets.sets = this.kits
      .filter(({ colors }) => colors.length > 0)
      .map((kit) => ({ id: kit.id, name: kit.name, colors: kitColors(kit) }));
    // The colours of the new one show in the next picker.
    const pick = (id: string) => {
      colorSets.shown = id;
    };
    const run = () => this.openManager({ createsNew: true, target: { applied: '', apply: () => {}, remove: () => {}, pick } });
    colorSets.create = this.canManage ? { label: 'New brand kit', run } : undefined;
  }

  // Applying kits

  /** Opens the library beside a prompt, or for the conversation. */
  tabFor(target: KitTarget, options: { isFirst?: boolean; createsNew?: boolean; viewed?: string } = {}): OtherTab | undefined {
    return this.available() ? new KitManager(this, target, options) : undefined;
  }

  readonly chat: KitTarget = ((kits: QZ_BrandKits) => ({
    get applied() {
      return kits.vekaKit?.id ?? '';
    },
    apply: (kit: AppliedKit) => kits.applyToVeka(kit),
    remove: () => kits.removeFromVeka(),
  }))(this);

  /** The prompt of a component, which fills it unless `makes` says what else comes of it. */
  promptOf({ eid, NAME }: QZ_Component, makes: KitTarget['makes'] = (types) => outputTypesFor(NAME, types)): KitTarget {
    const { applied } = this;
    return {
      get applied() {
        return applied.get(eid)?.id ?? '';
      },
      makes,
      apply: (kit) => this.applyToPrompt(eid, kit),
      remove: () => this.removeFromPrompt(eid),
    };
  }

  applyToPrompt(eid: string, kit: AppliedKit): void {
    this.applied.set(eid, kit);
    this.redrawPrompts();
  }

  removeFromPrompt(eid: string): void {
    if (this.applied.delete(eid)) this.redrawPrompts();
  }

  applyToVeka(kit: AppliedKit): void {
    qz_main.autopilotController?.disarm();
    this.vekaKit = kit;
    void this.editor.use('hvoController').then((assistant) => {
      assistant?.openChat();
      assistant?.renderNow();
    });
  }

  removeFromVeka(): void {
    this.vekaKit = null;
    qz_main.hvoController?.renderNow();
  }

  /** Applies a kit, and says what of it is used there. Nothing comes of it once `signal` has ended; `leave` gives way to where the kit goes. */
  async apply(kit: BrandKit, target: KitTarget, signal: AbortSignal, leave: () => void): Promise<void> {
    const [built, types] = await Promise.all([this.buildApplied(kit), loadOutputTypes()]);
    if (signal.aborted) return;
    const note = target.makes ? limitNote(target.makes(types), types) : null;
    leave();
    target.apply({ ...built, note });
    display_ActionIndicator(note ?? 'Brand kit applied');
  }

  /** Stands beside the prompt of a component, which gets the focus once the kit is gone: the next key is not meant for the board. */
  promptPill({ eid }: QZ_Component, focusPrompt: () => void): unknown {
    const kit = this.applied.get(eid);
    const remove = () => {
      this.removeFromPrompt(eid);
      focusPrompt();
    };
    return kit ? kitPill(kit, remove) : nothing;
  }

  /** Stands in the composer of the conversation. */
  vekaPill(): unknown {
    const remove = () => {
      this.removeFromVeka();
      qz_main.hvoController?.openChat();
    };
    return this.vekaKit ? kitPill(this.vekaKit, remove) : nothing;
  }

  private redrawPrompts(): void {
    this.editor.updateQuickSettings();
    this.editor.redraw();
    // Their prompts stand on the board.
    for (const component of this.editor.page?.childComponents.data ?? []) if (component.NAME === 'QZ_AIPromptBox_ID') component.render();
  }

  /** What is applied follows its kit: it changes along, and goes with it. */
  private async syncApplied(): Promise<void> {
    const follow = async (applied: AppliedKit, replace: (kit: AppliedKit) => void, remove: () => void) => {
      const kit = this.kitById(applied.id);
      if (!kit) remove();
      else if (JSON.stringify(kit) !== applied.source) {
        const built = await this.buildApplied(kit).catch(() => undefined);
        // The kit may have changed again meanwhile, and the newer one be applied already.
        if (built && this.kitById(kit.id) === kit) replace({ ...built, note: applied.note });
      }
    };
    const { vekaKit } = this;
    const replaceInChat = (kit: AppliedKit) => {
      if (this.vekaKit?.id !== kit.id) return;
      this.vekaKit = kit;
      qz_main.hvoController?.renderNow();
    };
    await Promise.all([
      vekaKit && follow(vekaKit, replaceInChat, () => this.removeFromVeka()),
      ...Array.from(this.applied, ([eid, applied]) =>
        follow(
          applied,
          (kit) => this.applied.get(eid)?.id === kit.id && this.applyToPrompt(eid, kit),
          () => this.removeFromPrompt(eid),
        ),
      ),
    ]);
  }

  // Requests

  /** Adds the kit of a component's prompt to what that asks. */
  decoratePrompt(eid: string, asked: AskedRequest): AskedRequest {
    const kit = this.applied.get(eid);
    if (!kit || asked.brandKit) return asked;
    const { prompt, userPrompt = prompt } = asked;
    const words = `${prompt}\n\nFollow these brand kit instructions for this generation:\n${kitWords(kit)}`;
    return { ...asked, prompt: words, userPrompt, ...brandFields(kit) };
  }

  /** What the user has chosen with their answers counts for the question that they lead to. */
  answerWith(id: string | undefined, logo: QZ_Image | undefined): void {
    this.answered = { id, logo };
  }

  /** Adds a kit to a question for Veka: that of the conversation, unless the user has chosen another one with their answers, or none. */
  async decorateVekaQuery(asked: AskedRequest): Promise<AskedRequest> {
    const { id, logo } = this.answered;
    this.answered = {};
    const chosen = id ? this.kitById(id) : undefined;
    // A logo that cannot be brought along keeps nobody from an answer.
    const kit = id === undefined ? this.vekaKit : chosen && (await this.buildApplied(chosen).catch(() => appliedKit(chosen)));
    return { ...asked, ...(kit && brandFields(kit, logo !== undefined)), ...(logo && logoFields('brandLogo', logo)) };
  }

  /** What a question for a logo offers. Nothing until it is listed. */
  get offered() {
    const { kits, canManage, vekaKit, loaded } = this;
    if (!loaded || !this.available()) return undefined;
    const choose = async (pick: (id: string) => void, createsNew: boolean) => {
      await this.openManager({ createsNew, target: { applied: '', apply: () => {}, remove: () => {}, pick } });
      qz_main.hvoController?.renderNow();
    };
    return { kits, canManage, usual: vekaKit?.id ?? '', choose };
  }

  /** Lists them once. What cannot be listed is not offered. */
  async list(): Promise<void> {
    if (!this.loaded) await this.load().catch(() => {});
  }

  private get projectId(): string {
    return this.editor.projectObj?.id ?? '';
  }
}

const kitPill = ({ name, logoThumb, note }: AppliedKit, remove: () => void) =>
  html`<span class="qz-tag brand-pill" title=${note ?? nothing}>
    ${logoThumb ? html`<img src=${logoThumb} alt="" />` : icon('palette')}<span class="qz-clip">${name}</span>
    <button class="qz-tool is-small" aria-label="Remove ${name}" @click=${remove}>${icon('x')}</button>
  </span>`;

const compare = (one: string, other: string) => (one < other ? -1 : Number(one > other));

/** A picture that was deleted may still show from a cache. */
const isThere = ({ imageURL }: QZ_Image): Promise<boolean> =>
  fetchFromService(String(imageURL), { method: 'HEAD', cache: 'no-store' }).then(
    ({ ok }) => ok,
    // When the connection is lost, nothing else could be had either.
    () => true,
  );

declare global {
  interface QZ_Main {
    brandKitController?: QZ_BrandKits;
  }
}
