import { QZ_Global } from '#common/QZ_Global.ts';
import { fetchFromService } from '#common/remote.ts';
import { display_ActionIndicator } from '#common/utils/notices.ts';
import type { CategoriesAnswer, TemplateFrame, TemplateReference, TemplatesAnswer, templateShapes } from '#contract/frame-templates.ts';
import { sizeOfTemplate } from '#contract/powerups/video/templates.ts';
import { QZ_ChangeManager } from '#editor/model/QZ_ChangeManager.ts';
import type { QZ_Component } from '#editor/model/QZ_Component.ts';
import type { EditorController } from '../../EditorController.ts';

/** The size of a frame template, in units of the frame. */
export interface TemplateSize {
  readonly w: number;
  readonly h: number;
}

/** A frame that can start from a template. */
export interface TemplatedFrame extends QZ_Component {
  /** Fills the frame from a template. As a seed this is a part of the step that adds the frame. */
  useTemplate(document: TemplateDocument, isSeed?: boolean): void;
  /** Nothing while it takes any. */
  getTemplateSize?(): TemplateSize | null | undefined;
  /** The content as a template for others; nothing while the frame is empty. */
  getTemplatePage?(): object | undefined;
  /** A frame that moves makes its own picture and preview, as base64. The progress goes from 0 to 1. */
  getTemplateMedia?(progress: (share: number) => void, done: (media?: TemplateMedia) => void): void;
  readonly TITLEBAR?: number;
}

export interface TemplateMedia {
  readonly picture?: string;
  readonly preview?: string;
  readonly error?: string;
}

export interface TemplateDocument {
  readonly page?: TemplateSize & Readonly<Record<string, unknown>>;
}

export interface TemplateSearch {
  readonly category?: string;
  readonly q?: string;
  readonly shape?: (typeof templateShapes)[number] | '';
  readonly size?: TemplateSize | null | undefined;
  readonly cursor?: number | undefined;
  readonly limit?: number;
}

export const takesTemplates = (component: object | null | undefined): component is TemplatedFrame =>
  component != null && 'useTemplate' in component;

/** The component that shows the templates of each kind. */
export const templateComponents: Readonly<Record<TemplateFrame, string>> = {
  design: 'QZ_Design_ID',
  wireframe: 'QZ_Wireframe_ID',
  videomaker: 'QZ_VideoMaker_ID',
};

const categoriesOf = new Map<string, CategoriesAnswer>();
const documents = new Map<string, TemplateDocument>();
/** Set once something was changed from here: nothing that was kept on the way is right any more. */
let changed = '';

/** The templates of frames, for the library panel and the store of a board. */
export const QZ_FramePaletteTemplates = {
  /** Rejects when they cannot be had, and then asks again the next time. */
  async categories(frame: TemplateFrame, size?: TemplateSize | null): Promise<CategoriesAnswer> {
    const address = api('templates/categories', { frame, w: size?.w, h: size?.h });
    const known = categoriesOf.get(address);
    if (known) return known;
    const answer = await getJSON<CategoriesAnswer>(address);
    if (!Array.isArray(answer.categories)) throw new Error(unreachable);
    categoriesOf.set(address, answer);
    return answer;
  },

  list(frame: TemplateFrame, { category, q, shape, size, cursor, limit }: TemplateSearch): Promise<TemplatesAnswer> {
    return getJSON(api('templates', { frame, category, q, shape, w: size?.w, h: size?.h, cursor, limit }));
  },

  /** The address of the folder with the pictures of the cards, and the documents. */
  base: (frame: TemplateFrame): string => `${QZ_Global.getS3URL()}app/lattico/${frame}/templates/`,

  /** Rejects with what the user should read. */
  async doc({ frame, category, slug, v }: TemplateReference): Promise<TemplateDocument> {
    if (!/^[a-z\d-]+$/.test(frame + category + slug)) throw new Error('There is no such template.');
    const address = `${this.base(frame)}${category}/${slug}/v${versionOf(v)}/template.json`;
    const document = documents.get(address) ?? (await getJSON<TemplateDocument>(address));
    if (!document.page) throw new Error('This template cannot be read.');
    documents.set(address, document);
    return document;
  },

  /** Puts a template in the place of what a frame shows. Tells the user when it cannot be had. */
  async use(comp: TemplatedFrame, template: TemplateReference): Promise<void> {
    const document = await fetchWhole(template);
    if (document && comp.onPage) comp.useTemplate(document);
  },

  /** A new frame that starts from a template, with its corner at a point of the page, or where there is room; null when there is none. */
  async place(
    editor: EditorController,
    compName: string,
    template: TemplateReference,
    x?: number,
    y?: number,
  ): Promise<QZ_Component | null> {
    const [document, component, list] = await Promise.all([
      fetchWhole(template),
      editor.newComponent(compName),
      editor.use('componentList'),
    ]);
    if (!document?.page || !takesTemplates(component) || !list || !editor.rights.mayAdd) return null;
    const { w, h } = sizeOfTemplate(document.page) ?? document.page;
    const share = template.frame === 'wireframe' ? 1 : component.width / w;
    component.esize = { width: w * share, height: h * share + (component.TITLEBAR ?? 0) };
    const add = (left: number, top: number) =>
      QZ_ChangeManager.edit([component], () => {
        editor.placeComponent(component, { x: left, y: top });
        component.useTemplate(document, true);
      });
    if (x === undefined || y === undefined) list.place({ components: [component], add });
    else add(x, y);
    return component;
  },

  /** Forgets the templates after staff have changed something. */
  forget(): void {
    changed = String(Date.now());
    categoriesOf.clear();
  },
};

const unreachable = 'The templates cannot be reached right now.';

/** The version is a whole number, 1 where there is none. */
const versionOf = (v: unknown) => Math.max(1, Number.parseInt(String(v), 10) || 1);

function api(path: string, params: Readonly<Record<string, string | number | undefined>>): string {
  const given = Object.entries({ ...params, changed }).filter(([, value]) => value !== undefined && value !== '');
  const query = given.map(([name, value]) => `${name}=${encodeURIComponent(String(value))}`).join('&');
  return `${QZ_Global.getNodeServerURL()}/call/api/${path}?${query}`;
}

async function getJSON<Answer extends object>(address: string): Promise<Answer> {
  const response = await fetchFromService(address).catch(() => undefined);
  const answer = response?.ok ? await response.json().catch(() => undefined) : undefined;
  if (!answer) throw new Error(unreachable);
  return answer;
}

/** Fetches a template, and has the service copy its pictures into the project. */
async function fetchWhole(template: TemplateReference): Promise<TemplateDocument | undefined> {
  try {
    const document = await QZ_FramePaletteTemplates.doc(template);
    const { id } = qz_main.editorController?.projectObj ?? {};
    if (id && !qz_main.FILEMODE && JSON.stringify(document).includes('/images/')) {
      const { frame, slug, v } = template;
      const body = new URLSearchParams({ project: id, frame, slug, v: String(versionOf(v)) });
      await fetchFromService(`${QZ_Global.getNodeServerURL()}/call/api/templates/pictures`, { method: 'POST', body });
    }
    return document;
  } catch {
    display_ActionIndicator('This template could not be fetched. Try again');
    return undefined;
  }
}
