import type { Point } from '#common/utils/geometry.ts';
import type { LngLat, MapSource } from '#contract/maps.ts';
import type { ScreenPoint } from '#stage/run-gesture.ts';
import type { ContentSize } from '../base/PowerUp.ts';
import type { MapPicture } from './Artist.ts';
import type { Camera } from './anchored.ts';
import { aim, createMap, dress, type MapLibre, type MapLook, placeOn } from './engine.ts';
import type { MapFrame } from './frames.ts';
import { mapSource } from './service.ts';

interface Opening {
  readonly ground: HTMLElement;
  readonly look: MapLook;
  readonly room: Required<ContentSize>;
  readonly frame: MapFrame;
  /** Pixels of the screen for one of the component. */
  readonly sharpness: number;
  /** Somebody works inside, and leaves by themselves. */
  isHeld(): boolean;
  /** The position of the pointer on the map, if that does not stand upright. */
  placeInTurned(event: ScreenPoint): Point | undefined;
  moved(): void;
  pressed(at: LngLat, name: string | undefined, event: MouseEvent): void;
  /** A viewer has pressed elsewhere. */
  left(): void;
  /** The map was closed; `last` is a picture of it as it was seen last. */
  closed(last: MapPicture | undefined): void;
  /** The places that it is to know of then. */
  points(): readonly LngLat[];
}

/** The one map of the window that somebody moves. Another one ends it. */
let present: LiveMap | undefined;

export class LiveMap implements Camera {
  static async open(opening: Opening): Promise<LiveMap> {
    const source = await mapSource();
    present?.close();
    const container = Object.assign(document.createElement('div'), { className: 'map-live' });
    const { width, height } = opening.room;
    Object.assign(container.style, { width: `${width}px`, height: `${height}px` });
    // Beneath the picture, which stays in sight until the map has drawn the same, and may still be replaced by another.
    opening.ground.querySelector('.map-view')?.prepend(container);
    const map = createMap(container, opening.look, source, { pixelRatio: opening.sharpness, boxZoom: false });
    const live = new LiveMap(map, container, source, opening);
    present = live;
    aim(map, opening.frame);
    await new Promise<void>((resolve) => {
      map.once('idle', () => resolve());
      setTimeout(resolve, 4000);
    });
    return live;
  }

  private readonly end = new AbortController();
  private isPressed = false;

  private constructor(
    private readonly map: MapLibre,
    readonly container: HTMLElement,
    private readonly source: MapSource,
    private readonly opening: Opening,
  ) {
    map.on('move', opening.moved);
    const layers = ['regions', ...(opening.look.drawing?.pressed ?? [])];
    map.on('click', ({ lngLat, point, originalEvent }) =>
      opening.pressed([lngLat.lng, lngLat.lat], this.nameAt(point, layers), originalEvent),
    );
    const mark = (isHit: boolean) => () => void map.getCanvas().toggleAttribute('data-hit', isHit);
    map.on('mouseenter', layers, mark(true));
    map.on('mouseleave', layers, mark(false));
    // A viewer is inside nothing that could be left: a press elsewhere ends it.
    const leave = (event: Event) => opening.isHeld() || event.composedPath().includes(opening.ground) || opening.left();
    const options = { capture: true, signal: this.end.signal };
    document.addEventListener('pointerdown', leave, options);
    for (const type of ['mousedown', 'mousemove', 'mouseup', 'click', 'dblclick', 'wheel'] as const)
      window.addEventListener(type, this.straighten, options);
  }

  /** The library takes every map to stand upright. It is told where the pointer would be then. */
  private readonly straighten = (event: MouseEvent): void => {
    const isOver = this.container.contains(event.target as Node);
    const place = isOver || this.isPressed ? this.opening.placeInTurned(event) : undefined;
    if (event.type === 'mousedown') this.isPressed = isOver;
    if (event.type === 'mouseup') this.isPressed = false;
    if (!place) return;
    const { x, y, width, height } = this.container.getBoundingClientRect();
    const { offsetWidth, offsetHeight } = this.container;
    const [clientX, clientY] = [x + (place.x * width) / offsetWidth, y + (place.y * height) / offsetHeight];
    Object.defineProperties(event, { clientX: { value: clientX }, clientY: { value: clientY } });
  };

  /** Another one may have ended it before it was drawn. */
  get isClosed(): boolean {
    return this.end.signal.aborted;
  }

  placeOf(at: LngLat): Point | undefined {
    return placeOn(this.map, at);
  }

  /** The position of the pointer, in pixels of the map. */
  pointAt(pointer: ScreenPoint): Point {
    const turned = this.opening.placeInTurned(pointer);
    if (turned) return turned;
    const { x, y, width, height } = this.container.getBoundingClientRect();
    const { offsetWidth, offsetHeight } = this.container;
    return { x: ((pointer.clientX - x) * offsetWidth) / width, y: ((pointer.clientY - y) * offsetHeight) / height };
  }

  /** The point of the window at which its middle lies. */
  get middle(): ScreenPoint {
    const { left, top, width, height } = this.container.getBoundingClientRect();
    return { clientX: left + width / 2, clientY: top + height / 2 };
  }

  placeAt(pointer: ScreenPoint): LngLat {
    const { x, y } = this.pointAt(pointer);
    const { lng, lat } = this.map.unproject([x, y]);
    return [lng, lat];
  }

  /** What is drawn there by one of these layers. */
  nameAt({ x, y }: Point, layers: string[]): string | undefined {
    const [feature] = this.map.queryRenderedFeatures([x, y], { layers });
    return feature?.properties._name;
  }

  /** What the pointer does with the map itself. */
  allow({ panning, doubleClick }: { readonly panning: boolean; readonly doubleClick: boolean }): void {
    const { dragPan, doubleClickZoom } = this.map;
    if (panning !== dragPan.isEnabled()) dragPan[panning ? 'enable' : 'disable']();
    if (doubleClick !== doubleClickZoom.isEnabled()) doubleClickZoom[doubleClick ? 'enable' : 'disable']();
  }

  get attribution(): string {
    return this.source.attribution;
  }

  show(look: MapLook, { width, height }: Required<ContentSize>, sharpness: number): void {
    const { style } = this.container;
    dress(this.map, look, this.source);
    if (this.map.getPixelRatio() !== sharpness) this.map.setPixelRatio(sharpness);
    if (style.width === `${width}px` && style.height === `${height}px`) return;
    Object.assign(style, { width: `${width}px`, height: `${height}px` });
    this.map.resize();
    this.opening.moved();
  }

  aim(frame: MapFrame, duration: number): void {
    aim(this.map, frame, duration);
  }

  flyTo([longitude, latitude]: LngLat, zoom: number, duration = 800): void {
    this.map.flyTo({ center: [longitude, latitude], zoom, duration, essential: true });
  }

  zoomBy(step: number): void {
    this.map.zoomTo(this.map.getZoom() + step);
  }

  /** The press that has opened the map goes on in it. */
  takeUp(event: PointerEvent, isReleased: boolean): void {
    // What is not drawn yet cannot be hit.
    if (isReleased && !this.map.loaded()) return void this.takeUpOnceDrawn(event);
    const { clientX, clientY } = event;
    const fire = (type: string, buttons: number) =>
      this.map.getCanvas().dispatchEvent(new MouseEvent(type, { bubbles: true, cancelable: true, clientX, clientY, buttons }));
    fire('mousedown', 1);
    if (!isReleased) return;
    fire('mouseup', 0);
    fire('click', 0);
  }

  /** Whoever presses or moves anything before that has gone on, and the place may be another by then. */
  private takeUpOnceDrawn(event: PointerEvent): void {
    const take = () => this.takeUp(event, true);
    this.map.once('idle', take);
    const options = { capture: true, once: true, signal: this.end.signal };
    for (const type of ['pointerdown', 'keydown', 'wheel']) addEventListener(type, () => this.map.off('idle', take), options);
  }

  /** The wheel over a marker is that of the map. */
  passOn(event: WheelEvent): void {
    if (this.container.contains(event.target as Node)) return;
    const copy = new WheelEvent('wheel', event);
    this.map.getCanvas().dispatchEvent(copy);
    if (copy.defaultPrevented) event.preventDefault();
    event.stopPropagation();
  }

  close(): void {
    if (this.isClosed) return;
    this.end.abort();
    if (present === this) present = undefined;
    const last = this.takePicture();
    this.map.remove();
    this.container.remove();
    this.opening.closed(last);
  }

  /** Nothing where the browser has taken the graphics away. */
  private takePicture(): MapPicture | undefined {
    const { map, attribution, opening } = this;
    try {
      // What is drawn can only be read until the browser shows it.
      map.redraw();
      const drawn = map.getCanvas();
      const canvas = Object.assign(document.createElement('canvas'), { width: drawn.width, height: drawn.height });
      canvas.getContext('2d')?.drawImage(drawn, 0, 0);
      return { canvas, attribution, places: new Map(opening.points().map((at) => [String(at), placeOn(map, at)])) };
    } catch {
      return undefined;
    }
  }
}
