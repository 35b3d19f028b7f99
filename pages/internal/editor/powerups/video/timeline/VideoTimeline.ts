/*
 * Draws the timeline of a video and turns pointer and key input on it into seeks, previews and
 * changes. A new document enters through `show`, which works out the played scenes and the total
 * length; `follow` then renders everything from these fields, and `moveTo` updates only the
 * playheads and the time. Gestures preview while they run and end with either one change or the
 * end of the preview. The ruler, the cards and the playhead share one scale, as all of them lie in
 * the `.video-played` box.
 */
import './timeline.css';
import { html, nothing, render, type TemplateResult } from 'lit';
import { repeat } from 'lit/directives/repeat.js';
import { styleMap } from 'lit/directives/style-map.js';
import { icon } from '#common/icons.ts';
import { formatMediaTime } from '#common/utils/amounts.ts';
import { toolButton } from '#common/widgets/controls.ts';
import { openMenu } from '#common/widgets/menu.ts';
import { clamp } from '#contract/clamp.ts';
import { type DesignDocument, type DesignPage, pageOf, pageRoom } from '#contract/powerups/design.ts';
import { hasRecording, MAX_TOTAL, sceneDur } from '#contract/powerups/video.ts';
import { Chip } from '#stage/Chip.ts';
import { runGesture } from '#stage/run-gesture.ts';
import { TRANSITIONS } from '../effects.ts';
import { type PlayedScene, scenes, total } from '../motion/scenes.ts';
import { playButton } from '../panels.ts';
import type { QZ_VideoMaker_ID } from '../QZ_VideoMaker_ID.ts';
import { sceneItems } from '../tools.ts';
import { laneOf } from './lanes.ts';
import { Thumbs } from './Thumbs.ts';

/** "1:05.2": scenes and motions are a matter of tenths. */
const exactTime = (seconds: number) => {
  // The small addend makes up for binary fractions: 0.3 - 0.1 gives 0.19999999999999998, which
  // would be cut to 0.1. Whole seconds and the digit come from the same number, so 65.27 gives 652
  // tenths and cannot be rounded up in one part only.
  const tenths = Math.floor(seconds * 10 + 1e-6);
  return `${formatMediaTime(tenths / 10)}.${tenths % 10}`;
};

/** The scenes of a video in a row, as wide as they are long, and what moves in the one that shows. A viewer can play and find places. */
export class VideoTimeline {
  readonly element = Object.assign(document.createElement('section'), { className: 'video-timeline', ariaLabel: 'Timeline' });
  private document: DesignDocument | undefined;
  private played: readonly PlayedScene[] = [];
  /** In seconds. */
  private length = 0;
  private isFolded = false;
  /**
   * The selected ids joined to one string, which makes comparing two selections a plain comparison
   * of text.
   */
  private selected = '';
  private readonly thumbs = new Thumbs();
  /** Pixels for a second, while the user pulls at the end of a scene: the others keep their places then. */
  private scale: number | undefined;
  readonly chip = new Chip();

  constructor(readonly video: QZ_VideoMaker_ID) {
    // A viewer starts with the animation rows folded. This has to come before `show`, which
    // already draws.
    this.isFolded = video.isReadonly;
    if (video.document) this.show(video.document);
  }

  show(document: DesignDocument): void {
    // Compares by identity: an edit made inside the same object would not be noticed here, so a
    // change has to arrive as a new document.
    if (document === this.document) return;
    this.document = document;
    this.played = scenes(document);
    this.length = total(document);
    // Has to run before a later scene could take over an id, and frees the canvases of deleted
    // scenes, which the map would otherwise hold.
    this.thumbs.keep(document.pages);
    this.follow();
  }

  /** Redraws after something else has changed than the document. */
  follow(): void {
    if (!this.document) return;
    // Rendering comes first, because `moveTo` looks up the time element inside and fills it; the
    // template leaves it empty.
    render(this.draw(this.document), this.element);
    this.moveTo(this.video.player.t);
  }

  followSelection(): void {
    const selected = this.video.stage?.selection.ids.join() ?? '';
    if (selected === this.selected) return;
    this.selected = selected;
    this.follow();
  }

  /** Only the playheads go on, and the time. */
  moveTo(t: number): void {
    const { element, document, length } = this;
    const scene = document && this.played[document.page];
    // The share of the shown scene that has passed: with a start at 4 s and a length of 5 s, 6.5 s
    // gives 0.5 and 3 s gives -0.2. Values outside 0 to 1 mean that the playhead is in another
    // scene. A length of 0 is divided as 1, and without a scene -1 stands for elsewhere.
    const inScene = scene ? (t - scene.t0) / (scene.dur || 1) : -1;
    element.style.setProperty('--at', String(length ? t / length : 0));
    element.style.setProperty('--in-scene', String(inScene));
    element.classList.toggle('is-elsewhere', inScene < 0 || inScene > 1);
    const text = `${exactTime(t)} / ${exactTime(length)}`;
    const shown = element.querySelector('.video-time');
    // The text changes once per tenth at most, so this also keeps `reveal` from measuring the
    // layout on calls that show the same time.
    if (!shown || shown.textContent === text) return;
    shown.textContent = text;
    this.reveal(length ? t / length : 0);
  }

  /** Brings the playhead into sight, where the scenes need more room than there is. */
  private reveal(at: number): void {
    const [strip, played] = [this.element.querySelector('.video-strip'), this.element.querySelector('.video-played')];
    // While `scale` is set the user is pulling at an edge, and scrolling would move that edge away
    // from the pointer.
    if (!strip || !played || strip.scrollWidth <= strip.clientWidth || this.scale) return;
    // Pixels from the visible left edge. With 1000 px of scenes, 400 px in sight and no scrolling,
    // 0.5 lies at 500, past the limit of 376, so the strip scrolls to about 367 and the playhead
    // stands a third of the way in.
    const place = at * played.clientWidth - strip.scrollLeft;
    if (place < 0 || place > strip.clientWidth - 24) strip.scrollTo({ left: place + strip.scrollLeft - strip.clientWidth / 3 });
  }

  private get canEdit(): boolean {
    return !this.video.isReadonly;
  }

  private draw(document: DesignDocument): TemplateResult {
    const { video, canEdit, isFolded, scale, played, length } = this;
    const shown = played.filter(({ dur }) => dur > 0);
    // Scenes with a played length of 0 start after the video has ended. They get a row of their
    // own, as they have no share in the time that the ruler measures.
    const beyond = played.filter(({ dur }) => dur === 0);
    // With a fixed scale the row grows with the length: 50 px a second and 12 s make 600 px.
    // Otherwise it fills the room, but leaves 36 px on average for each played scene.
    const width = scale ? `flex: none; width: ${length * scale}px` : `min-width: ${shown.length * 36}px`;
    const card = (scene: PlayedScene) => this.card(scene, document);
    // Catches a scene that is cut short as well as one that never plays, since both play for less
    // time than their own duration. The margin absorbs rounding.
    const isCut = played.some(({ i, dur }) => dur < sceneDur(document.pages[i] as DesignPage) - 0.005);
    return html`<header class="video-timeline-head">
        ${toolButton('Back to the start', 'player-skip-back', () => video.goToStart())}${playButton(video)}
        <span class="video-time" role="timer"></span>
        ${isCut ? html`<span class="video-cut qz-clip" role="status">A video ends after ${MAX_TOTAL / 60} minutes: what comes later never plays.</span>` : nothing}
        <i class="qz-grow"></i>
        ${
          canEdit
            ? [
                pageRoom(document) ? toolButton('Add scene', 'plus', () => video.addPage()) : nothing,
                html`<button type="button" class="qz-tool" aria-label="Scene" aria-haspopup="menu" @click=${({ currentTarget }: Event) => openMenu(currentTarget as HTMLElement, sceneItems(video))}>${icon('dots')}</button>`,
              ]
            : nothing
        }
        ${toolButton(isFolded ? 'Show the animation rows' : 'Hide the animation rows', isFolded ? 'chevron-up' : 'chevron-down', () => this.fold())}
        ${canEdit ? nothing : toolButton('Close', 'x', () => void video.toggleStrip())}
      </header>
      <div class="video-strip">
        <div class="video-played" style=${width}>
          ${this.ruler(length)}
          <div class="video-cards" role="list" aria-label="Scenes">${repeat(shown, ({ i }) => document.pages[i]?.id, card)}</div>
          <i class="video-head"></i>
        </div>
        ${beyond.length > 0 ? html`<div class="video-beyond"><div class="video-cards" role="list" aria-label="Scenes that never play">${beyond.map(card)}</div></div>` : nothing}
      </div>
      ${isFolded ? nothing : this.lanes(document, played[document.page])}`;
  }

  private fold(): void {
    this.isFolded = !this.isFolded;
    this.follow();
    // The panels keep out of its way.
    this.video.stage?.redraw();
  }

  /** One drags the playhead along it. */
  private ruler(length: number): TemplateResult {
    const { player, editor } = this.video;
    // Functions and not numbers, so that each key press starts from the time at that moment
    // instead of the time of the last drawing.
    const keys: Readonly<Record<string, () => number>> = {
      ArrowLeft: () => player.t - 0.1,
      ArrowRight: () => player.t + 0.1,
      PageUp: () => player.t - 1,
      PageDown: () => player.t + 1,
      End: () => length,
      Home: () => 0,
    };
    const useKey = (event: KeyboardEvent) => {
      const to = keys[event.key];
      // Combinations with a modifier are left to whoever else listens for them.
      if (!to || event.ctrlKey || event.metaKey || event.altKey) return;
      event.preventDefault();
      event.stopPropagation();
      player.seek(to());
    };
    const press = (event: PointerEvent) => {
      if (event.button !== 0) return;
      // Has to be read now: the browser clears `currentTarget` once the event has been dispatched,
      // and `seek` runs again during later moves.
      const ruler = event.currentTarget as HTMLElement;
      const seek = ({ clientX }: { clientX: number }) => {
        const { left, width } = ruler.getBoundingClientRect();
        // With the ruler at 100 px, 600 px wide and 12 s long, a pointer at 250 px gives a
        // quarter, so 3 s. Beyond either end the clamp holds the first or last moment.
        player.seek(clamp((clientX - left) / width, 0, 1) * length);
      };
      this.video.stage?.writing.end();
      // The press itself already seeks, so a click without any movement works too.
      seek(event);
      const gesture = { cursor: 'ew-resize', move: seek, end: () => {}, cancel: () => {} };
      runGesture(
        event,
        editor.lifetime,
        () => gesture,
        undefined,
        (dx) => dx !== 0,
      );
    };
    return html`<div class="video-ruler" role="slider" tabindex="0" aria-label="Playhead" aria-valuemin="0" aria-valuemax=${length.toFixed(1)}
      aria-valuenow=${player.t.toFixed(1)} aria-valuetext=${formatMediaTime(player.t)} @pointerdown=${press} @keydown=${useKey}
      @mousedown=${(event: Event) => event.preventDefault()}></div>`;
  }

  /**
   * Serves both rows. In the row of scenes that never play `dur` is 0, which takes away the edge
   * for stretching and brings the explaining title.
   */
  private card({ i, dur, trans }: PlayedScene, document: DesignDocument): TemplateResult {
    const { video, canEdit, thumbs } = this;
    const scene = document.pages[i] as DesignPage;
    const isShown = scene === pageOf(document);
    // The picture may be narrower than the card: the colour of the scene fills the rest.
    const ground = typeof scene.bg === 'string' ? scene.bg : '';
    // The way through a number drops trailing zeros, so 2.50 reads "2.5 s". It is the scene's own
    // duration, even where the end of the video cuts it.
    const length = `${Number(sceneDur(scene).toFixed(2))} s`;
    const showMenu = (event: MouseEvent) => {
      if (!canEdit) return;
      event.stopPropagation();
      // The menu items are made from the video alone and know nothing of the card, so its scene
      // has to be the current one first.
      if (!isShown) video.goScene(scene.id);
      openMenu(event, sceneItems(video));
    };
    // Growing by duration makes the widths proportional: 6 s take twice the share of 3 s. Scenes
    // that never play count 1 each and come out equal. The first scene has no transition button,
    // as nothing comes before it.
    return html`<div class="video-card ${isShown ? 'is-shown' : ''}" role="listitem" style="flex-grow: ${dur || 1}">
      <button type="button" class="video-scene" style=${styleMap({ backgroundColor: ground })} aria-label=${`Scene ${i + 1}, ${length}`} aria-current=${isShown} title=${dur ? nothing : 'This scene never plays: the video is too long.'}
        @click=${() => video.goScene(scene.id)} @pointerdown=${(event: PointerEvent) => this.carry(event, scene.id)} @contextmenu=${showMenu}>
        ${thumbs.of(scene)}<span class="video-scene-label"><b>${i + 1}</b><span>${length}</span></span>
      </button>
      ${i > 0 && (trans || canEdit) ? this.transition(scene, trans?.fx) : nothing}
      ${canEdit && dur ? html`<i class="video-edge" @pointerdown=${(event: PointerEvent) => this.stretch(event, scene)}></i>` : nothing}
    </div>`;
  }

  /** The button that shows and chooses how a scene comes in. */
  private transition(scene: DesignPage, fx: keyof typeof TRANSITIONS | string = 'none'): TemplateResult {
    const { video, canEdit } = this;
    // An effect that is not in the table is shown by its own key.
    const name = TRANSITIONS[fx as keyof typeof TRANSITIONS] ?? fx;
    // Only the effect is replaced; other fields of the transition, if there are some, are kept.
    const choose = (next: string) => () => void video.changeVideo('setScene', { id: scene.id, trans: { ...scene.trans, fx: next } });
    const items = () => Object.entries(TRANSITIONS).map(([key, label]) => ({ label, checked: key === fx, run: choose(key) }));
    return html`<button type="button" class="video-transition ${fx === 'none' ? '' : 'is-set'}" aria-label=${`Transition: ${name}`} aria-haspopup="menu" ?disabled=${!canEdit}
      @click=${({ currentTarget }: Event) => openMenu(currentTarget as HTMLElement, items())}>${icon('transition-right')}</button>`;
  }

  /** Takes a scene to another place. */
  private carry(event: PointerEvent, id: string): void {
    const { video, canEdit } = this;
    if (event.button !== 0 || !canEdit) return;
    // Measured once at the press. The preview reorders the cards during the drag, and comparing
    // with their new places would make the target jump back and forth.
    const cards = [...this.element.querySelectorAll('.video-played .video-card')].map((card) => card.getBoundingClientRect());
    const from = video.document?.pages.findIndex((scene) => scene.id === id) ?? -1;
    let by = 0;
    const move = ({ clientX }: PointerEvent) => {
      const at = cards.findIndex(({ right }) => clientX < right);
      // With right edges at 100, 250 and 400 px, a pointer at 260 px is over index 2, so the first
      // scene moves by 2. Past the last edge the last place counts.
      by = (at < 0 ? cards.length - 1 : at) - from;
      video.previewVideo('moveScene', { id, by });
    };
    // A scene dropped at its old place ends the preview without a change to the document.
    const end = () => (by === 0 ? video.endPreview() : video.changeVideo('moveScene', { id, by }));
    runGesture(event, video.editor.lifetime, () => {
      video.stage?.writing.end();
      return { cursor: 'grabbing', move, end: (isReset) => (isReset ? video.endPreview() : end()), cancel: () => video.endPreview() };
    });
  }

  /** Makes a scene longer or shorter by its end. */
  private stretch(event: PointerEvent, scene: DesignPage): void {
    const { video } = this;
    if (event.button !== 0) return;
    event.stopPropagation();
    const { id } = scene;
    const before = sceneDur(scene);
    const { width = 1 } = this.element.querySelector('.video-played')?.getBoundingClientRect() ?? {};
    // Pixels for a second at the press: 900 px for 18 s give 50. It stays fixed during the drag,
    // although each preview alters the total length.
    const scale = width / this.length;
    let dur = before;
    // The common way out, whether the gesture is kept, reset or cancelled. An unchanged duration
    // is treated like a cancelled one.
    const finish = (isKept: boolean) => {
      this.scale = undefined;
      this.chip.hide();
      if (isKept && dur !== before) video.changeVideo('setScene', { id, dur });
      else video.endPreview();
      // Needed even if the document is the same as before, as `show` would then skip the drawing
      // and the fixed width would remain.
      this.follow();
    };
    runGesture(event, video.editor.lifetime, ({ clientX }) => {
      this.scale = scale;
      const move = (at: PointerEvent) => {
        // Counted from the duration at the start, so roundings do not add up. From 4 s, 63 px at
        // 50 px a second give 5.26, rounded to 5.3; pulling a scene of 1 s back by 40 px gives
        // 0.2, which is raised to 0.5.
        dur = clamp(Math.round((before + (at.clientX - clientX) / scale) * 10) / 10, 0.5, 120);
        this.chip.show(`${dur} s`, at);
        video.previewVideo('setScene', { id, dur });
      };
      return { cursor: 'ew-resize', move, end: (isReset) => finish(!isReset), cancel: () => finish(false) };
    });
  }

  private lanes(document: DesignDocument, scene: PlayedScene | undefined): TemplateResult {
    const page = pageOf(document) ?? { els: [] };
    // Hidden elements get no row even when they have an animation, so a scene may show the hint
    // although something in it is animated.
    const moving = page.els.filter(({ anim, hidden }) => anim && !hidden);
    const length = scene?.dur || 1;
    const rows = repeat(
      moving.toReversed(),
      ({ id }) => id,
      (element) => laneOf(this, element, length),
    );
    const still = `Nothing ${hasRecording(page) ? 'but the recording ' : ''}moves in this scene`;
    const hint = this.canEdit ? `${still} yet. Select something, and choose how it comes in.` : `${still}.`;
    return html`<div class="video-lanes">
      ${moving.length > 0 ? [rows, html`<i class="video-lane-head"></i>`] : html`<p class="qz-quiet">${hint}</p>`}
    </div>`;
  }
}
