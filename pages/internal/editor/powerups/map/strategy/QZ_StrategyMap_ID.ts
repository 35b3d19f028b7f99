/*
 * Implements the strategy map as a power-up: it reads the stored document, frames and draws its
 * shapes, and lays title, markers, card and toolbar over the live map. Edits go through change, or
 * through preview while they are still going on. The pencil holds what is being drawn, and its
 * draft is merged into the look. The open card, the place of a new text, the marker that waits for
 * a picture and the number of searches live on the instance, not in the document. Drawing the
 * overlay also corrects this state when the shape or the right to edit has gone.
 */
import './strategy.css';
import { html, nothing } from 'lit';
import { lastingAddress } from '#common/media/picture-address.ts';
import { focusedElement } from '#common/utils/focus.ts';
import type { LngLat } from '#contract/maps.ts';
import { isRecord } from '#contract/plain-data.ts';
import { type DocumentForm, plainJSON } from '#contract/powerups/document.ts';
import {
  readStrategyMap,
  type ShapeLook,
  type StrategyMap,
  storedStrategyMap,
  strategyMapChanges,
  untitled,
  withLoosePlaces,
  withWholePlaces,
} from '#contract/powerups/strategy-map.ts';
import { MAX_SHAPES, type MapShape, type NewShape, shapeAnchor, shapeOutline } from '#contract/powerups/strategy-shapes.ts';
import { withProperties } from '#editor/components/base/kind.ts';
import { powerUpFont } from '../../base/PowerUp.ts';
import { iconPath, libraryFiles, picturesInStore } from '../../base/pictures.ts';
import type { Camera } from '../anchored.ts';
import type { MapLook } from '../engine.ts';
import { boundsOfPoints, type MapFrame, world } from '../frames.ts';
import type { LiveMap } from '../LiveMap.ts';
import { MapPowerUp, mapDisplay, mapForm } from '../MapPowerUp.ts';
import { drawFaces } from './faces.ts';
import { drawingOf } from './layers.ts';
import { Pencil } from './Pencil.ts';
import { type Opened, shapeCard } from './shape-card.ts';
import { strategyToolbar } from './toolbar.ts';

export { QZ_StrategyMap_IDQuickSettings, QZ_StrategyMap_IDSettings } from './panels.ts';

const map = { strategyData: '{"shapes":[]}', ...mapDisplay, esize: { width: 720, height: 420 } };

const strategyForm: DocumentForm = { ...mapForm, write: (document) => plainJSON.write(storedStrategyMap(document as StrategyMap)) };

/** A plan that is drawn on the world: zones, circles, arrows, strokes, markers and texts. */
export class QZ_StrategyMap_ID extends withProperties(MapPowerUp<StrategyMap, typeof strategyMapChanges>, map, powerUpFont(13)) {
  override readonly kindTitle = 'Strategy map';
  override readonly kindIcon = 'route';
  readonly mergedTexts = ['strategyData'] as const;
  readonly changes = strategyMapChanges;
  readonly generating = {
    noun: 'strategy map',
    hint: 'Prompt to generate a new strategy map',
    changeHint: 'Prompt to modify current strategy map',
  };
  protected override readonly form = strategyForm;
  protected override readonly resetLabel = 'Fit Shapes';
  readonly pencil = new Pencil(this);
  /**
   * Names the shape by its id, so that each redraw takes its present state from the document.
   */
  private opened: Opened | undefined;
  /** The position at which a new text is being written. */
  private textAt: LngLat | undefined;
  /**
   * Grows with each search and when interaction stops. An answer counts only while the number is
   * still the one its search began with.
   */
  private searches = 0;
  /** The marker that waits for a picture. */
  private pickingFor = '';

  override withIds(value: unknown): unknown {
    return withWholePlaces(value);
  }

  override withoutIds(value: unknown): unknown {
    return withLoosePlaces(value);
  }

  protected read(value: unknown): StrategyMap {
    return readStrategyMap(value);
  }

  /**
   * Without shapes, or when they span more than 270 degrees of longitude or 140 of latitude, the
   * whole world is shown. Longitudes from -150 to 130 span 280 and give the world; from -10 to 40
   * they keep their own bounds.
   */
  protected frameOf({ shapes }: StrategyMap): MapFrame {
    const bounds = boundsOfPoints(shapes.flatMap(shapeOutline));
    if (!bounds) return world;
    const [west, south, east, north] = bounds;
    return east - west > 270 || north - south > 140 ? world : { bounds, padding: 60, maxZoom: 12 };
  }

  protected pointsOf({ shapes }: StrategyMap): readonly LngLat[] {
    return shapes.map((shape) => shapeAnchor(shape)).filter((at) => at !== null);
  }

  /**
   * The draft is undefined unless something is being drawn, so the pencil only has to ask for a
   * redraw to have its stroke appear or vanish.
   */
  protected override look(document: StrategyMap): MapLook {
    return { ...super.look(document), drawing: drawingOf(document.shapes, this.mapStyle, this.pencil.draft) };
  }

  protected overlay(document: StrategyMap, camera: Camera): unknown {
    const { isReadonly, pencil, opened } = this;
    // A tool that was taken before the right to edit went away is put back here. setTool asks for
    // another redraw, and the check for 'pan' keeps that from going round in circles.
    if (isReadonly && pencil.tool !== 'pan') pencil.setTool('pan');
    const shape = document.shapes.find(({ id }) => id === opened?.id);
    // Once its shape has gone it stays closed, and so it does for whoever gains or loses the right to edit.
    if (!shape || opened?.isReadonly !== isReadonly) this.opened = undefined;
    // The card is taken from this.opened, because the local opened still holds what may just have
    // been cleared.
    return [
      this.titleLine(document),
      drawFaces(this, document.shapes, camera, this.textAt),
      this.opened && shape && !this.isPicture ? shapeCard(this, shape, this.opened, camera) : nothing,
      this.presence.isInUse && !isReadonly ? strategyToolbar(this) : nothing,
    ];
  }

  private titleLine({ title }: StrategyMap): unknown {
    const written = {
      label: 'Title',
      text: title,
      write: (text: string) => void this.change('settitle', { title: text }),
      whenEmpty: untitled,
    };
    const hint = this.isReadonly ? nothing : 'Double-click to rename';
    return html`<header class="strategy-title" spellcheck="false" data-tooltip=${hint}>
      ${this.writing.title('title', written, title, 2)}
    </header>`;
  }

  /**
   * A shape without a label goes by its type, and its places are joined, as in "Paris – Rome".
   * Before there is a document the list is empty.
   */
  override getSaidContent(): unknown {
    const { title, shapes = [] } = this.document ?? {};
    return { title, shapes: shapes.map(({ type, label, places = [] }) => ({ name: label || type, places: places.join(' – ') })) };
  }

  override getLayerLabel(): string {
    return this.document?.title ?? this.kindTitle;
  }

  placeAt(pointer: PointerEvent): LngLat | undefined {
    return this.live?.placeAt(pointer);
  }

  // Shapes

  /** A full map takes no more, and says so. */
  addShape(shape: NewShape, then?: (id: string) => unknown): void {
    // The answer is the id of the new shape, or empty text when the map is full. Any other falsy
    // answer passes without a notice, and then runs only for a shape that was added.
    const id = this.change('addshape', { shape });
    if (id) then?.(id);
    else if (id === '') this.showNotice(`Shape limit reached (${MAX_SHAPES}).`, true);
  }

  editShape(id: string, shape: ShapeLook, isPreview = false): void {
    if (isPreview) this.preview('editshape', { id, shape });
    else this.change('editshape', { id, shape });
  }

  deleteShape(id: string): void {
    this.closeShapePopup();
    this.change('deleteshape', { id });
  }

  findShape(id: string): MapShape | undefined {
    return this.document?.shapes.find((shape) => shape.id === id);
  }

  openShapePopup(id: string, at: LngLat, isEdited = false): void {
    // An unknown id leaves nothing open. The right to edit is kept with the card, so that overlay
    // can tell when it has changed and close the card.
    this.opened = this.findShape(id) && { id, at, isEdited: isEdited && !this.isReadonly, isReadonly: this.isReadonly };
    this.redraw();
    if (!isEdited) return;
    // The form has to be in the page before its input can take the focus, so the redraw cannot
    // wait for the next frame.
    this.redrawNow();
    this.ground.querySelector<HTMLInputElement>('.strategy-form input')?.focus({ preventScroll: true });
  }

  closeShapePopup(): void {
    const { opened } = this;
    // Asked while the card is still there, as it cannot be told afterwards. Whoever was in the
    // card by keys is then led back to the shape, or to the map if the shape has no element.
    const hadKeys = this.ground.querySelector('.map-card')?.contains(focusedElement()) === true;
    this.opened = undefined;
    this.redraw();
    const shape = [...this.ground.querySelectorAll<HTMLElement>('[data-shape]')].find((each) => each.dataset.shape === opened?.id);
    if (hadKeys) (shape ?? this.ground).focus({ preventScroll: true });
  }

  toggleShapePopup(id: string, at: LngLat): void {
    if (this.opened?.id === id) this.closeShapePopup();
    else this.openShapePopup(id, at);
  }

  // Pictures of markers

  /** Has the user choose a picture of the project, or an icon, for a marker. Of several requests the last one counts. */
  async requestPick(id: string, kind: 'icon' | 'image', anchor: HTMLElement): Promise<void> {
    if (this.isReadonly) return;
    // Asked for marker a and then for b, this holds b when the picture for a arrives, so that
    // picture is dropped. takeFace empties it, which also drops a second answer for the same
    // marker.
    this.pickingFor = id;
    if (kind === 'image') {
      const picture = await (await this.editor.use('imageController'))?.pick('Choose a picture', 'image');
      if (this.pickingFor === id && picture?.id) this.sendImage(lastingAddress(picture.id));
      return;
    }
    const library = await this.editor.use('artworkController');
    const present = iconPath(this.findShape(id)?.icon ?? '');
    // The pack is the folder that holds the file: "icons/flags/fr.svg" gives "flags", and a path
    // without a folder gives empty text.
    const take = (path: string) => this.pickingFor === id && this.sendIcon(path, path.split('/').at(-2) ?? '');
    library?.pick(anchor, 'icons', take, present);
  }

  sendImage(imgurl: string): void {
    this.takeFace(imgurl, 'image');
  }

  sendIcon(imgurl: string, _pack: string): void {
    this.takeFace(imgurl, 'icon');
  }

  /** Gives the marker that waits for one an icon or picture in the place of its emoji. */
  private takeFace(icon: string, iconType: 'icon' | 'image'): void {
    const id = this.pickingFor;
    this.pickingFor = '';
    if (id && icon) this.editShape(id, { icon, iconType, emoji: null });
  }

  /** The files of the project that the markers show. */
  getFileAssets(): string[] {
    return libraryFiles((this.document?.shapes ?? []).map(({ icon }) => String(icon ?? '')));
  }

  getStoreExportData(data: string, storeTemplateID: string): string | null {
    return picturesInStore(this.editor, data, storeTemplateID, false);
  }

  /** Nothing is added until something is written. */
  startText(at: LngLat): void {
    // The tool goes back first, so that the next click does not begin another text. textAt has to
    // be set before the redraw, which draws the field at that place.
    this.pencil.setTool('pan');
    this.textAt = at;
    this.writing.start('text');
    // The first key may come before the next frame.
    this.redrawNow();
  }

  // The pointer on the map

  protected override pressLive(live: LiveMap, event: PointerEvent): void {
    this.pencil.press(live, event);
  }

  override pressMap(at: LngLat, id: string | undefined, event: MouseEvent): void {
    const { pencil, live } = this;
    // The click that ends a drag would otherwise draw a shape or toggle a card. The mark stays
    // until the next press.
    if (pencil.isDragged) return;
    // With a tool in hand, the click belongs to the pencil, even on a shape. Otherwise only the
    // first click of a double click toggles the card, since the second would close what the first
    // had opened.
    if (pencil.tool !== 'pan' && live) pencil.click(live, at, event);
    else if (id && event.detail < 2) this.toggleShapePopup(id, at);
    else if (!id) this.closeShapePopup();
  }

  // Places

  /** Flies there. Of several searches only the last counts. */
  async geocodeFly(text: string): Promise<void> {
    const query = text.trim();
    if (!query) return;
    const turn = ++this.searches;
    const { findMapPlaces: findPlaces } = await import('../service.ts');
    // A failed search gives undefined and an unknown place an empty list, so that each gets its
    // own notice.
    const places = await findPlaces(query).catch(() => undefined);
    if (turn !== this.searches) return;
    const at = places?.[0]?.coordinates;
    if (!places) this.showNotice('Location search failed. Please retry.', true);
    else if (at?.length !== 2) this.showNotice(`Couldn't find "${query}"`, true);
    else await this.flyTo(at, 9, 900);
  }

  /** The answer names places; those that are new are looked up. */
  protected async findGenerated(generated: Readonly<Record<string, unknown>>): Promise<(() => void) | undefined> {
    // An answer without a list of shapes changes nothing. The new id comes before the spread, so
    // an id that the answer brings wins and can match a shape already on the map.
    if (!Array.isArray(generated.shapes)) return undefined;
    // None of the new ones is taken for one that somebody moves in the map before.
    const named = generated.shapes.filter(isRecord).map((shape) => ({ id: crypto.randomUUID(), ...shape }));
    const document = this.readText(JSON.stringify({ ...generated, shapes: named }));
    if (!document) return undefined;
    const { findShape } = await import('./find-shapes.ts');
    const lost: string[] = [];
    // The searches run side by side, but Promise.all keeps their order, so found[at] belongs to
    // document.shapes[at].
    const found = await Promise.all(document.shapes.map((shape) => findShape(shape, (place) => lost.push(place))));
    // One that was to lie elsewhere stays.
    const before = (at: number) => this.document?.shapes.find(({ id }) => id === document.shapes[at]?.id);
    // A shape that was not found is replaced by the present one with its id, or else dropped, as
    // flatMap leaves out the empty list. Of three shapes, with one new and unknown, two remain.
    const shapes = found.flatMap((shape, at) => shape ?? before(at) ?? []);
    if (lost.length > 0 && shapes.length === 0) throw new Error('None of the generated places could be found.');
    // The document is changed only when the caller runs this function; a failure before that
    // leaves the map as it was.
    return () => {
      this.change('genstrategymap', { ...document, shapes });
      this.tellLost(lost);
      void this.resetZoom();
    };
  }

  override escape(): boolean {
    // Each call undoes one thing: with a card open and a tool in hand, the first closes the card
    // and the second puts the tool back. False tells that nothing was left to undo here.
    const { opened, pencil } = this;
    if (opened) this.closeShapePopup();
    else if (pencil.tool !== 'pan') pencil.setTool('pan');
    else return false;
    return true;
  }

  override stopInteract(): void {
    // A place that is found now would open the map again.
    this.searches++;
    this.pencil.setTool('pan');
    this.closeShapePopup();
    super.stopInteract();
  }
}
