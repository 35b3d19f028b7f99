import type { Answered } from '#contract/ai/answers.ts';
import '@infolektuell/noto-color-emoji/index.css';
import './map.css';
import { html, nothing } from 'lit';
import { toolButton } from '#common/widgets/controls.ts';
import { clamp } from '#contract/clamp.ts';
import type { LngLat } from '#contract/maps.ts';
import { isRecord } from '#contract/plain-data.ts';
import { type DocumentChanges, type DocumentForm, plainJSON } from '#contract/powerups/document.ts';
import { closeToolbarOf } from '../../components/base/GeneratingToolbar.ts';
import { FieldWriting } from '../base/FieldWriting.ts';
import { type ContentSize, PowerUp } from '../base/PowerUp.ts';
import { placeInside } from '../base/places.ts';
import type { MapPicture, MapView } from './Artist.ts';
import { type Camera, placeAnchors } from './anchored.ts';
import type { MapLook } from './engine.ts';
import type { MapFrame } from './frames.ts';
import type { LiveMap } from './LiveMap.ts';
import { isDarkMap } from './styles.ts';

/** What every map stores of how it is shown. */
export const mapDisplay = { mapStyle: 'white', mapType: 'flat', showLabels: true };
export const listing = { showListing: true, listingRatio: 30, listingMaxWidth: 280 };

type Display = typeof mapDisplay & Partial<typeof listing>;

/** A text that cannot be read counts as an empty map. */
export const mapForm: DocumentForm = {
  ...plainJSON,
  read(text) {
    try {
      return plainJSON.read(text);
    } catch {
      return {};
    }
  },
};

/**
 * A map of the world with things on it. At rest it is a picture, which shows all of its content; a live map takes its place while
 * somebody is inside. What lies on it is HTML, over either of them.
 */
export abstract class MapPowerUp<Document, Table extends DocumentChanges<never>> extends PowerUp<Document, Table> {
  protected override readonly form = mapForm;
  protected override readonly hasPictures = true;
  readonly writing = new FieldWriting(this);
  /** The title of what the AI has made. */
  tempTitle = '';
  live: LiveMap | undefined;
  private opening: Promise<LiveMap | undefined> | undefined;
  private picture: MapPicture | undefined;
  /** What the live map has shown at its end, which is nearer to a new picture than an old one. */
  private lastSeen: MapPicture | undefined;
  private wanted = '';
  private wantedDrawing: MapLook['drawing'];
  private drawing: AbortController | undefined;
  private askedAt = 0;
  private drawnRoom = '';
  private isUnavailable = false;
  private notice: { readonly text: string; readonly isError: boolean } | undefined;
  private noticeTimer: ReturnType<typeof setTimeout> | undefined;

  /** What the map shows at rest, and again by "Reset Zoom". */
  protected abstract frameOf(document: Document): MapFrame;
  /** What lies over the map. */
  protected abstract overlay(document: Document, camera: Camera): unknown;
  /** The places that this needs. */
  protected abstract pointsOf(document: Document): readonly LngLat[];
  /** What stands beside the map, where the user wants a list. */
  protected list?(document: Document): unknown;
  /** Further buttons over the map. */
  protected tools?(document: Document): unknown;
  protected look(_document: Document): MapLook {
    const { mapStyle, mapType, showLabels } = this.display;
    return { mapStyle, mapType, showLabels: showLabels !== false };
  }
  /** Looks up what a map of the AI names. Answers what brings it onto this one; throws when nothing of it could be found. */
  protected abstract findGenerated(generated: Readonly<Record<string, unknown>>): Promise<(() => void) | undefined>;
  /** A click on the map itself, or on a thing that it draws. */
  pressMap?(at: LngLat, name: string | undefined, event: MouseEvent): void;
  /** The pointer goes down on a live map, which does with it what it does with any unless this prevents it. */
  protected pressLive?(live: LiveMap, event: PointerEvent): void;
  protected readonly resetLabel: string = 'Reset Zoom';

  override get hasOwnColors(): boolean {
    return this.display.mapStyle !== mapDisplay.mapStyle;
  }

  private get display(): Display {
    return this as unknown as Display;
  }

  private get isFullscreen(): boolean {
    return document.fullscreenElement === this.ground;
  }

  /** The map has the room of the window, whatever the board's zoom and its own angle. */
  private get isLarge(): boolean {
    return this.presence.isFocused || this.isFullscreen;
  }

  /** The size of the map itself, without the list, in pixels. */
  get room(): Required<ContentSize> {
    const { ground, isLarge, display } = this;
    const [width, height] = isLarge && ground.clientWidth > 0 ? [ground.clientWidth, ground.clientHeight] : [this.width, this.height];
    const { showListing, listingRatio = 0, listingMaxWidth = 0 } = display;
    const list = showListing ? Math.max(160, Math.min(listingMaxWidth, Math.round((width * listingRatio) / 100))) : 0;
    return { width: Math.max(1, Math.round(width - list)), height: Math.max(1, Math.round(height)) };
  }

  /** Pixels of the screen for one of the component. */
  private get sharpness(): number {
    return (globalThis.devicePixelRatio || 1) * (this.isLarge ? 1 : (this.editor?.SCALE ?? 1));
  }

  get camera(): Camera {
    return this.live ?? { placeOf: (at) => this.picture?.places.get(String(at)) };
  }

  get isLive(): boolean {
    return this.live !== undefined;
  }

  protected content(document: Document): unknown {
    const { live, room, display, camera, isUnavailable } = this;
    const look = this.look(document);
    const size = `${room.width} ${room.height}`;
    const hasOtherRoom = this.drawnRoom !== size;
    this.drawnRoom = size;
    if (live) {
      live.show(look, room, this.sharpness);
      // Another width would crop something.
      if (hasOtherRoom) live.aim(this.frameOf(document), 0);
    } else this.paint(document, look);
    const theme = isDarkMap(look.mapStyle) ? 'dark' : 'light';
    return html`<div class="map" data-theme=${theme} ?data-live=${Boolean(live)}>
      <div class="map-view" data-own-pinch style="width: ${room.width}px" @pointerdown=${this.press} @wheel=${(event: WheelEvent) => this.live?.passOn(event)}>
        ${live ? nothing : (this.picture?.canvas ?? nothing)}${live?.container ?? nothing}
        ${isUnavailable ? html`<p class="map-problem" role="status">Map is unavailable right now.</p>` : nothing}
        <div class="map-overlay">${this.overlay(document, camera)}</div>
        ${this.isPicture ? nothing : this.controls(document)} ${this.noticeLine()}
        <small class="map-source">${isUnavailable ? nothing : ((live ?? this.picture)?.attribution ?? nothing)}</small>
      </div>
      ${display.showListing ? this.list?.(document) : nothing}
    </div>`;
  }

  private controls(document: Document): unknown {
    const act = (work: (map: LiveMap) => void) => () => void this.openLive().then((map) => map && work(map));
    return html`<div class="map-controls is-left">
        ${toolButton(
          'Zoom in',
          'plus',
          act((map) => map.zoomBy(1)),
        )}
        ${toolButton(
          'Zoom out',
          'minus',
          act((map) => map.zoomBy(-1)),
        )}
      </div>
      <div class="map-controls is-right">
        ${this.showsFullscreen(document) ? this.fullscreenButton() : nothing}
        ${this.tools?.(document) ?? nothing} ${toolButton(this.resetLabel, 'refresh', () => void this.resetZoom())}
      </div>`;
  }

  private showsFullscreen(document: Document): boolean {
    return !this.presence.isFocused && Object(document).settings?.showFullscreen !== false;
  }

  private fullscreenButton(): unknown {
    if (this.isFullscreen) return toolButton('Exit full screen', 'arrows-minimize', () => void document.exitFullscreen());
    return toolButton('Full screen', 'arrows-maximize', () => void this.ground.requestFullscreen());
  }

  /** Frames all of the content again. */
  async resetZoom(): Promise<void> {
    const { document } = this;
    if (document !== undefined) this.live?.aim(this.frameOf(document), 800);
  }

  /** Six seconds for each; a new one takes the place of the last. */
  showNotice(text: string, isError = false): void {
    clearTimeout(this.noticeTimer);
    this.notice = text ? { text, isError } : undefined;
    this.noticeTimer = setTimeout(() => this.showNotice(''), 6000);
    if (!text) clearTimeout(this.noticeTimer);
    this.redraw();
  }

  /** Says what an answer has named that is nowhere on the map. */
  protected tellLost(names: readonly string[]): void {
    const lost = [...new Set(names)].map((name) => `"${name}"`);
    const more = lost.length > 5 ? ` and ${lost.length - 5} more` : '';
    if (lost.length > 0) this.showNotice(`Couldn't find ${lost.slice(0, 5).join(', ')}${more}`);
  }

  private noticeLine(): unknown {
    const { notice } = this;
    return notice ? html`<p class="map-notice" role="status" ?data-error=${notice.isError}>${notice.text}</p>` : nothing;
  }

  /** The map at rest, drawn anew when it would look otherwise. */
  private paint(document: Document, look: MapLook): void {
    const { room, isPicture } = this;
    // A picture that is shown a little smaller or larger needs not be drawn again.
    const steps = Math.ceil(Math.log2(Math.max(this.sharpness, isPicture ? 2 : 0)) * 2);
    const scale = clamp(2 ** (steps / 2), 0.25, 4096 / Math.max(room.width, room.height));
    const view: MapView = { ...look, ...room, scale, frame: this.frameOf(document), points: this.pointsOf(document) };
    const { regions = [], drawing, ...rest } = view;
    const wanted = JSON.stringify([rest, regions.map(({ properties }) => properties._name)]);
    const mayRetry = this.isUnavailable && Date.now() - this.askedAt > 10_000;
    const { lastSeen } = this;
    this.lastSeen = undefined;
    if (wanted === this.wanted && drawing === this.wantedDrawing && !mayRetry) return;
    if (lastSeen) this.picture = lastSeen;
    this.wanted = wanted;
    this.wantedDrawing = drawing;
    this.askedAt = Date.now();
    this.drawing?.abort();
    this.drawing = new AbortController();
    const { signal } = this.drawing;
    const finish = (fields: { picture?: MapPicture; isUnavailable: boolean }) => {
      if (signal.aborted) return;
      Object.assign(this, fields);
      this.showLoaded();
    };
    const drawn = import('./Artist.ts').then(({ drawMap }) => drawMap(view, signal));
    this.wait(
      drawn.then(
        (picture) => finish({ picture, isUnavailable: false }),
        () => finish({ isUnavailable: true }),
      ),
    );
  }

  /** Draws what has come at once: whoever waits for the map may take a picture in the next moment. */
  protected showLoaded(): void {
    this.redraw();
    this.redrawNow();
  }

  /** Opens the live map at the first press of a viewer, which then goes on in it. */
  private readonly press = async (event: PointerEvent): Promise<void> => {
    if (!this.presence.isOpen || event.button !== 0 || (event.target as Element).closest('button, .is-control')) return;
    const { live: present } = this;
    if (present?.container.contains(event.target as Node)) this.pressLive?.(present, event);
    if (present) return;
    let isReleased = false;
    addEventListener('pointerup', () => (isReleased = true), { once: true, capture: true });
    const live = await this.openLive();
    live?.takeUp(event, isReleased);
  };

  /** Lets the user move the map. */
  async openLive(): Promise<LiveMap | undefined> {
    this.opening ??= this.begin().finally(() => {
      this.opening = undefined;
    });
    return this.live ?? this.opening;
  }

  private async begin(): Promise<LiveMap | undefined> {
    const { document } = this;
    if (this.live || document === undefined) return this.live;
    try {
      const { LiveMap } = await import('./LiveMap.ts');
      const live = await LiveMap.open({
        ground: this.ground,
        look: this.look(document),
        room: this.room,
        frame: this.frameOf(document),
        sharpness: this.sharpness,
        isHeld: () => this.presence.isInUse,
        placeInTurned: (event) => (this.angle && !this.isLarge ? placeInside(this, event) : undefined),
        moved: () => placeAnchors(this.ground, this.camera),
        pressed: (at, name, event) => this.pressMap?.(at, name, event),
        left: () => this.stopInteract(),
        points: () => (this.document === undefined ? [] : this.pointsOf(this.document)),
        closed: (last) => {
          this.lastSeen = this.live && last;
          this.live = undefined;
          this.redraw();
        },
      });
      if (!this.presence.isOpen) live.close();
      if (!live.isClosed) this.live = live;
      this.isUnavailable = false;
    } catch {
      this.isUnavailable = true;
    }
    this.showLoaded();
    return this.live;
  }

  override startInteract(): void {
    void this.openLive();
  }

  override stopInteract(): void {
    this.live?.close();
  }

  override leaveLayer(): void {
    this.live?.close();
    super.leaveLayer();
  }

  override laidOut(): void {
    placeAnchors(this.ground, this.camera);
    const { width, height } = this.room;
    if (this.drawnRoom && this.drawnRoom !== `${width} ${height}`) this.redraw();
  }

  protected async flyTo(at: LngLat, zoom: number, duration?: number): Promise<void> {
    (await this.openLive())?.flyTo(at, zoom, duration);
  }

  protected async flyToFrame(frame: MapFrame, duration: number): Promise<void> {
    (await this.openLive())?.aim(frame, duration);
  }

  // What the AI makes of it

  protected override get toldContent(): string {
    return this.data;
  }

  /** What is no answer changes nothing. */
  override sendGenText(answer: Answered): void {
    closeToolbarOf(this);
    void this.prepareAnswer(answer).then(
      (take) => take?.(),
      (error) => this.showNotice(error.message, true),
    );
  }

  /** The service knows where places are, so the answer waits for it. */
  async prepareAnswer({ data }: Answered): Promise<(() => void) | undefined> {
    let generated: unknown;
    try {
      generated = JSON.parse(String(this.answered && data?.[this.answered]));
    } catch {
      return undefined;
    }
    if (!isRecord(generated)) return undefined;
    this.tempTitle = String(generated.title || '');
    const take = await this.findGenerated(generated);
    return () => {
      closeToolbarOf(this);
      take?.();
    };
  }
}
