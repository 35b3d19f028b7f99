import './video.css';
import { html, nothing } from 'lit';
import { icon } from '#common/icons.ts';
import { problemText, tellProblem } from '#common/problems.ts';
import type { QZ_Image } from '#common/records/QZ_Image.ts';
import type { Point } from '#common/utils/geometry.ts';
import { keyName } from '#common/utils/key-name.ts';
import type { MenuAction } from '#common/widgets/menu.ts';
import type { DesignDocument, DesignElement, DesignPage } from '#contract/powerups/design.ts';
import { saveForm, VIDEO_PRESETS } from '#contract/powerups/design.ts';
import type { AnswerOf, FieldsOf } from '#contract/powerups/document.ts';
import { type Recorded, readVideo, shapeFor, videoChanges, videoTemplate } from '#contract/powerups/video.ts';
import type { TemplateMedia } from '#editor/canvas/project/frame-templates/FrameTemplates.ts';
import type { Looks } from '#editor/generating/looks.ts';
import { QZ_ChangeManager } from '#editor/model/QZ_ChangeManager.ts';
import { type Follower, followers } from '#editor/model/render-queue.ts';
import { OneStep } from '#editor/model/undo/OneStep.ts';
import type { Stage } from '#stage/Stage.ts';
import { closeToolbarOf, convertPrompt, modifyPrompt } from '../../components/base/GeneratingToolbar.ts';
import { withProperties } from '../../components/base/kind.ts';
import { TITLEBAR } from '../base/TitleBar.ts';
import { viewerTools } from '../base/viewer-tools.ts';
import { Design } from '../design/Design.ts';
import type { LibraryPiece } from '../design/library/builders.ts';
import type { TitledSection } from '../stage/Sections.ts';
import { aiForm } from './answers/ai-form.ts';
import type { MadeVideo, VideoReply } from './answers/take-video.ts';
import { fitBadge, showTime, videoBadge } from './badge.ts';
import { videoOf } from './motion/draw-recording.ts';
import { scenes } from './motion/scenes.ts';
import { Recordings } from './recordings/Recordings.ts';
import { sceneInWords } from './scene-in-words.ts';
import { Orders } from './studio/Orders.ts';
import { Studio } from './studio/Studio.ts';
import type { VideoTimeline } from './timeline/VideoTimeline.ts';
import { VideoPreview } from './VideoPreview.ts';

export { QZ_VideoMaker_IDQuickSettings, QZ_VideoMaker_IDSettings } from './panels.ts';

const video = { videoData: '', esize: { width: 640, height: 360 + TITLEBAR } };

/** The width of the timeline under a video of this width, in pixels of the board. */
export const stripWidth = (width: number): number => Math.max(width, 420);

type Table = typeof videoChanges;

/** A video: a design whose pages are its scenes. Where it stands and whether it plays is each window's own, and never stored. */
export class QZ_VideoMaker_ID extends withProperties(Design, video) {
  override readonly kindTitle = 'Video maker';
  override readonly kindIcon = 'movie';
  /** `text` is only a title. */
  override readonly hiddenControls = ['text'];
  readonly mergedTexts = ['videoData'] as const;
  override readonly changes = videoChanges;
  override readonly presets = VIDEO_PRESETS;
  override readonly pageTitle = 'Scene';
  protected override readonly libraryProvider = 'videomaker';
  /** Sections of the properties, as soon as the user works inside. */
  sections: ((selected: readonly DesignElement[]) => readonly TitledSection[]) | undefined;
  /** The one above the toolbar, or the one that a viewer has opened under the video. */
  timeline: VideoTimeline | undefined;
  readonly player = new VideoPreview({
    changed: () => this.followPlayer(),
    moved: (t) => {
      this.timeline?.moveTo(t);
      showTime(this);
    },
    turnTo: (scene) => this.goPage(scene),
  });

  /** When it was last drawn. */
  private wasWatched = false;

  readonly studio = new Studio(this);
  readonly orders = new Orders(this);
  readonly recordings = new Recordings(this);

  /** Fits the badge of the video with each step of the zoom. */
  private readonly zoomFollower: Follower = { followed: [], renderNow: () => fitBadge(this) };

  constructor() {
    super();
    // A press on the picture stops the video there, so that the user works on what they see. The stage hears of the press after this.
    this.ground.addEventListener('pointerdown', (event) => this.stopFor(event), { capture: true });
  }

  protected override async findPiece(key: string): Promise<LibraryPiece | undefined> {
    const { motionPiece } = await import('./library/packs.ts');
    return motionPiece(key) ?? super.findPiece(key);
  }

  protected override clean(value: unknown): DesignDocument {
    return readVideo(value);
  }

  protected override get isWatched(): boolean {
    return this.isReadonly;
  }

  protected override content(document: DesignDocument): unknown {
    const { player, timeline, isWatched } = this;
    player.show(document);
    if (isWatched && !this.wasWatched) player.goToStart();
    this.wasWatched = isWatched;
    if (!player.isOn) player.goTo(document.page);
    timeline?.show(document);
    return super.content(document);
  }

  protected override drawing(): unknown {
    const { player, canvas } = this;
    return [canvas.svg, player.isOn ? player.svg : this.orders.places(), videoBadge(this), this.stripBelow()];
  }

  /** Draws a scene. While somebody works on the video, its recordings show as they are at the playhead. */
  override drawPage(page: DesignPage | undefined, skip?: ReadonlySet<string>): void {
    this.canvas.recording = this.presence.isInUse && !this.isReadonly ? videoOf : undefined;
    super.drawPage(page, skip);
    this.recordings.show(page?.els);
  }

  override drawSome(elements: readonly DesignElement[]): void {
    super.drawSome(elements);
    this.recordings.show(elements);
  }

  /** What a viewer has opened; as wide as its controls need. */
  private stripBelow(): unknown {
    if (!this.timeline || !this.isReadonly) return '';
    const width = stripWidth(this.width);
    return html`<div class="video-below" style="width: ${width}px; left: ${Math.round((this.width - width) / 2)}px">${this.timeline.element}</div>`;
  }

  /** Scene by scene: what stands there and what the narrator says. */
  override getSaidContent(): unknown {
    const { text, document } = this;
    const said = document?.pages.map((scene, index) => sceneInWords(scene, index).join(' | '));
    return [text, ...(said ?? [])].filter(Boolean).join('\n');
  }

  /** Shows the timeline under the video to a viewer, or hides it. */
  async toggleStrip(): Promise<void> {
    if (this.timeline) this.timeline = undefined;
    else {
      const { VideoTimeline: Timeline } = await import('./timeline/VideoTimeline.ts');
      if (!this.isReadonly || !this.isOnCanvas) return;
      this.timeline = new Timeline(this);
    }
    this.redraw();
  }

  /** Changes the document like `change`, in ways that only a video has. */
  changeVideo<Name extends keyof Table & string>(name: Name, ...fields: FieldsOf<Table[Name]>): AnswerOf<Table[Name]> | undefined {
    return Reflect.apply(this.change, this, [name, ...fields]);
  }

  previewVideo<Name extends keyof Table & string>(name: Name, ...fields: FieldsOf<Table[Name]>): void {
    Reflect.apply(this.preview, this, [name, ...fields]);
  }

  // The scenes

  override addPage(duplicate = false): void {
    this.player.leave();
    super.addPage(duplicate);
  }

  override deletePage(): void {
    this.player.leave();
    super.deletePage();
  }

  /** The one that shows, so many places later or earlier. */
  moveScene(by: number): void {
    this.stage?.writing.end();
    this.changeVideo('moveScene', { by });
  }

  /** Shows a scene as it is edited, with the playhead at its beginning. A viewer goes on from there. */
  goScene(id: string): void {
    const { player } = this;
    const goesOn = player.playing && this.isReadonly;
    player.leave();
    this.goPage(id);
    this.standAt(this.document?.pages.findIndex((scene) => scene.id === id));
    if (goesOn) player.play();
  }

  private standAt(index = 0): void {
    this.player.t = scenes(this.document)[index]?.t0 ?? 0;
    this.timeline?.moveTo(this.player.t);
  }

  // Playing it

  togglePlaying(): void {
    const { player, stage } = this;
    stage?.writing.end();
    if (player.playing) player.pause();
    else player.play();
  }

  playScene(): void {
    const { player, document } = this;
    this.stage?.writing.end();
    if (document) player.playScene(document.page);
  }

  goToStart(): void {
    const [first] = this.document?.pages ?? [];
    if (first) this.goScene(first.id);
  }

  private stopFor({ target }: Event): void {
    const { player, presence, canvas } = this;
    if (!player.isOn || !presence.isInUse || !(target instanceof Element) || !canvas.svg.parentElement?.contains(target)) return;
    player.leave();
    // The stage has to find the things of this scene under the pointer.
    this.redrawNow();
  }

  /** Handles the keys of the player. In focus mode they are the window's. */
  override pressKey(event: KeyboardEvent): void {
    const keys: Readonly<Record<string, () => void>> = { ' ': () => this.togglePlaying(), Home: () => this.goToStart() };
    const use = this.stage && !this.editor.focusMode ? keys[keyName(event)] : undefined;
    if (!use) return;
    event.preventDefault();
    use();
  }

  private followPlayer(): void {
    this.redraw();
    this.timeline?.follow();
    this.stage?.redraw();
    const { editor } = this;
    if (editor?.selectedItems?.includes(this)) editor.updateQuickSettings();
  }

  // What leaves it

  get exports(): Record<string, () => unknown> {
    return { 'Export video…': () => this.openExportDialog() };
  }

  override async openExportDialog(): Promise<void> {
    await (await import('./files/of-video.ts')).exportVideo(this);
  }

  /** A local file reaches no library of the service. */
  override startTools(): unknown {
    if (qz_main.FILEMODE) return nothing;
    return html`<button class="qz-btn" @click=${() => this.recordings.pick()}>${icon('video')}Start with a recording</button>`;
  }

  protected override titleTools(): unknown {
    return viewerTools(this, !this.page, () => this.openExportDialog());
  }

  // What the window shows around it

  protected override async loadStage(): Promise<() => Stage<DesignDocument>> {
    const { openVideo } = await import('./open-video.ts');
    return () => openVideo(this);
  }

  override moreSections(selected: readonly DesignElement[]): readonly TitledSection[] {
    return this.sections?.(selected) ?? [];
  }

  override startInteract(): void {
    this.player.leave();
    super.startInteract();
  }

  override stopInteract(): void {
    this.player.leave();
    super.stopInteract();
  }

  /** Pictures of a local file do not last as long as the video, so they lie beside it. */
  override takePicture(image: QZ_Image, at: Point): boolean {
    return !qz_main.FILEMODE && super.takePicture(image, at);
  }

  takeVideo(image: QZ_Image, at: Point): boolean {
    if (this.isReadonly || qz_main.FILEMODE || !this.page) return false;
    this.presence.enter();
    void this.recordings.add(image, this.toDrawing(at));
    return true;
  }

  /** One of a single page goes into the scene that shows, a whole video into the place of this one. */
  override useTemplate({ page, title }: { readonly page?: unknown; readonly title?: unknown }, isSeed = false): void {
    const template = videoTemplate(page);
    this.player.leave();
    if (!template) {
      super.useTemplate({ page }, isSeed);
      return;
    }
    if (this.isReadonly) return;
    if (!isSeed) this.presence.enter();
    this.stage?.writing.end();
    const name = template.title ?? title;
    QZ_ChangeManager.edit([this], () => {
      this.changeVideo('useVideoTemplate', { doc: shapeFor(template, this.page) });
      if (!this.text && typeof name === 'string' && name.trim()) this.text = name.trim();
    });
    this.standAt();
  }

  /** Puts in a recording that others have made, about a point of the scene. Answers whether it is there. */
  seedFromClip(clip: Recorded, at?: Point): boolean {
    if (this.isReadonly || typeof clip?.src !== 'string') return false;
    this.player.leave();
    this.stage?.writing.end();
    const id = this.changeVideo('addClip', { ...clip, at });
    if (id) this.standAt(this.document?.page);
    if (id && this.presence.isInUse) this.select([id]);
    return id !== undefined;
  }

  protected override hearAnswer(name: keyof Table, answer: unknown, [given]: readonly unknown[], before: DesignDocument): void {
    const { els, copies, film, scene } = Object(given);
    if (name === 'addClip') this.recordings.tell([{ type: 'clip', ...Object(given) }], before);
    if (name === 'addEls' || name === 'paste') this.recordings.tell(els ?? Object(copies).els, before);
    if (name === 'placeMade' && film && !answer && before.pages.some(({ id }) => id === scene)) this.recordings.tellOfNoRoom();
  }

  /** All of it, for others. */
  override getTemplatePage(): DesignPage | undefined {
    const { document } = this;
    return document?.pages.some(({ els }) => els.length > 0) ? (saveForm(document) as never) : undefined;
  }

  /** The callback hears of the picture and the preview that it has as a template. */
  async getTemplateMedia(progress: (share: number) => void, done: (media: TemplateMedia) => void): Promise<void> {
    const { templateMediaOf: mediaOf } = await import('./files/of-video.ts');
    done(await mediaOf(this.document, progress).catch((error) => ({ error: problemText(error) })));
  }

  /** Pictures of the scenes, for an agent that has made or changed them. */
  async agentPreview(): Promise<Looks | undefined> {
    return (await import('./files/of-video.ts')).videoLooks(this.document);
  }

  protected override get unnamed(): string {
    return 'Video';
  }

  // What the AI makes of it

  get generating() {
    const { w, h } = this.page ?? VIDEO_PRESETS[0] ?? {};
    return {
      noun: 'video',
      hint: 'Describe the video: what it is for, the message, the length and the look',
      changeHint: 'What should change in this video?',
      fields: { page: { w, h } },
    };
  }

  /** The tools of a scene have the same. */
  get moreForAI(): readonly MenuAction[] {
    return qz_main.FILEMODE ? [] : [{ label: 'Make a picture or clip', run: () => void this.orders.open('image') }];
  }

  override get generatedContent(): unknown {
    const { document } = this;
    return document?.pages.length ? { title: this.getFrameTitle(), ...saveForm(document) } : undefined;
  }

  override getModifyPrompt(prompt: string): string {
    return modifyPrompt(prompt, 'video', this.getAIData());
  }

  override getConvertPrompt(prompt: string, _toComp: string, toCompName: string): string {
    const form = 'its scenes, with their texts, pictures and what the narrator says; ';
    return convertPrompt(prompt, toCompName, 'video', this.getAIData(), form);
  }

  /** What other programs read of it, and can send back changed; empty without a scene. */
  getAIData(): string {
    return this.document ? aiForm(this.document, this.text) : '';
  }

  /** `changed` are the texts that the AI was to change. */
  async prepareAnswer({ data }: { readonly data?: VideoReply }, changed?: ReadonlyMap<string, string>): Promise<() => void> {
    const { readVideoAnswer: readAnswer } = await import('./answers/take-video.ts');
    const asked = changed?.get('videoData');
    const present = data?.modify === true ? this.document : undefined;
    const made = await readAnswer(data ?? {}, this.page, asked === undefined ? present : this.clean(this.form.read(asked)));
    return () => this.takeAnswer(made);
  }

  override sendGenText(answer: { readonly data?: VideoReply }): void {
    void this.prepareAnswer(answer).then((take) => QZ_ChangeManager.edit([this], take), tellProblem);
  }

  private takeAnswer({ document, title, isChange, music, clips, isSilent }: MadeVideo): void {
    if (!this.presence.isInUse) closeToolbarOf(this);
    this.player.leave();
    this.stage?.writing.end();
    this.changeVideo('useVideoTemplate', { doc: document, isChange });
    if (title && title !== this.unnamed) this.text = title;
    this.standAt(this.document?.page);
    // What is read, played and fetched joins the step that this is a part of.
    queueMicrotask(() => {
      const step = new OneStep(this.onPage?.undo.at(-1));
      void this.recordings.addFromWeb(clips, step);
      if (!isSilent && !qz_main.FILEMODE) void this.studio.followGeneration(step, music);
    });
  }

  override enter(layer: HTMLElement): void {
    followers.add(this.zoomFollower);
    super.enter(layer);
  }

  override leaveLayer(): void {
    followers.delete(this.zoomFollower);
    this.player.end();
    super.leaveLayer();
  }
}
