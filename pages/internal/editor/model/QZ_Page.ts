import { assetURL } from '../../common/records/asset-addresses.ts';
import type { QZ_Component, SelectionFrame } from '../components/base/QZ_Component.ts';
import { OrderedList } from './OrderedList.ts';
import { writePage } from './page-element.ts';
import { QZ_PageData } from './QZ_PageData.ts';
import type { QZ_UndoDAO } from './QZ_UndoDAO.ts';
import { services } from './services.ts';

/** A page of the project with its components, or a folder that only orders other entries. */
export class QZ_Page {
  readonly NAME = 'Page';
  eid = '';
  pageName = '';
  /** The entry that this one stands under. */
  parentPage = '';
  folder = false;
  /** The page whose components show beneath this one's. */
  masterPage = '';
  /** Whether other pages use this one as their master. */
  master = false;
  navHide = false;
  /** The ids of symbols whose masters changed since the page was saved, joined by ",". */
  updatedSymbols = '';
  pagedata = new QZ_PageData();

  width = 0;
  height = 0;
  overrideBackground = false;
  backgroundColor = '';
  autoResize = false;

  loaded = false;
  changed = false;
  revisionChanged = false;
  assignedEvents = false;
  /** The user who holds the page, where only one may edit it at a time. */
  rtcEditor: string | null = null;
  rtcEditorName: string | null = null;

  readonly children = new OrderedList<QZ_Page>();
  /** In the order of the layers. */
  readonly childComponents = new OrderedList<QZ_Component>();
  /** Components and their frames as they lie on the canvas, bottom first. */
  readonly stackOrder = new OrderedList<QZ_Component | SelectionFrame>();
  /** Where new components go in both orders; -1 for the top. */
  layerLevel = -1;
  readonly undo: QZ_UndoDAO[] = [];
  readonly redo: QZ_UndoDAO[] = [];
  /** What the stored page held that the model does not understand. It is written back as it came. */
  unread = nothingUnread();
  private readonly byEid = new Map<string, QZ_Component>();
  private readonly byCid = new Map<string, QZ_Component>();
  private layer: HTMLElement | null = null;

  getComponentByID(eid: string): QZ_Component | null {
    return this.byEid.get(eid) ?? null;
  }

  getComponentByCID(cid: string): QZ_Component | null {
    return this.byCid.get(cid) ?? null;
  }

  addComponent(component: QZ_Component): void {
    const index = this.layerLevel === -1 ? Number.POSITIVE_INFINITY : this.layerLevel;
    this.childComponents.addItemAt(component, index);
    this.stackOrder.addItemAt(component, index);
    this.byEid.set(component.eid, component);
    this.byCid.set(component.cid, component);
    if (this.layer) this.show(component, this.stackOrder.size());
  }

  /** Its places in the stacking order stay for the caller to remove. */
  removeComponent(eid: string): void {
    const component = this.byEid.get(eid);
    if (!component) return;
    this.childComponents.removeItem(component);
    this.byEid.delete(eid);
    this.byCid.delete(component.cid);
    if (this.layer) component.element.remove();
  }

  /** The page's layer on the canvas with the elements of its components, made when it is first asked for. */
  get element(): HTMLElement {
    if (this.layer) return this.layer;
    this.layer = Object.assign(document.createElement('div'), { id: `qzPage${this.eid}` });
    for (const [index, entry] of this.stackOrder.data.entries()) if ('element' in entry) this.show(entry, index + 1);
    return this.layer;
  }

  /** Back to the unloaded state: the page will be fetched again when it is next shown. */
  remove(): void {
    Object.assign(this, { loaded: false, changed: false, assignedEvents: false, revisionChanged: false });
    for (const list of [this.children.data, this.childComponents.data, this.stackOrder.data, this.undo, this.redo]) list.length = 0;
    this.byEid.clear();
    this.byCid.clear();
    this.unread = nothingUnread();
    this.layer?.remove();
    this.layer = null;
  }

  /** The page's saved form. */
  formXML(): string {
    return writePage(this);
  }

  createPageData(): void {
    const project = services().editorController?.projectObj;
    this.pagedata = Object.assign(new QZ_PageData(), { eid: this.eid, name: this.pageName });
    if (project) Object.assign(this.pagedata, { projectid: project.id, clientid: project.company });
  }

  /** Frees the page for other editors. */
  closeRTCEditor(): void {
    this.rtcEditor = null;
  }

  /** Fetched anew each time. */
  get thumbnailURL(): string {
    const { company, id } = services().editorController?.projectObj ?? {};
    return `${assetURL.bucketPath(`company/${company}/projects/${id}/pages/${this.eid}/image/thumb/${this.eid}.png`)}?${Date.now()}`;
  }

  private show(component: QZ_Component, level: number): void {
    component.element.style.zIndex = String(level);
    this.element.append(component.element);
  }
}

const nothingUnread = () => ({ attributes: '', settings: '', elements: '' });
