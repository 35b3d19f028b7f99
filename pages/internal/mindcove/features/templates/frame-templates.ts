import { QZ_StoreTemplate } from '#common/records/stored-components.ts';
import type { TemplateFrame, TemplateReference, templateShapes } from '#contract/frame-templates.ts';
import {
  type TemplatedFrame,
  takesTemplates,
  templateComponents,
  QZ_FramePaletteTemplates as templates,
} from '#editor/canvas/project/frame-templates/FrameTemplates.ts';
import type { BoardController } from '../../canvas/BoardController.ts';

/** A template of the store; one that a frame starts from says which. */
export type BoardTemplate = QZ_StoreTemplate & { template?: TemplateReference };

/** The kinds of frames whose templates a board offers, in the order of the menu. */
export const frameKinds = { design: 'Designs', wireframe: 'Wireframes', videomaker: 'Videos' } as const;
export type FrameKind = keyof typeof frameKinds;

export const isFrameKind = (category: string): category is FrameKind => category in frameKinds;

export type TemplateShape = (typeof templateShapes)[number] | '';
export const frameShapes: Readonly<Record<TemplateShape, string>> = {
  '': 'All',
  fits: 'Fits selected frame',
  square: 'Square',
  upright: 'Upright',
  wide: 'Wide',
};

interface Wish {
  readonly q?: string;
  readonly shape?: TemplateShape;
  readonly cursor?: number | undefined;
  readonly limit?: number;
}

/** The selected frame, where it can take a template of this kind. */
export function selectedFrame({ selectedItems }: BoardController, frame: TemplateFrame): TemplatedFrame | undefined {
  const [item, other] = selectedItems;
  const isOfKind = item && !other && 'NAME' in item && item.NAME === templateComponents[frame];
  return isOfKind && takesTemplates(item) ? item : undefined;
}

export async function listFrameTemplates(
  editor: BoardController,
  frame: FrameKind,
  { q = '', shape = '', cursor, limit = 30 }: Wish,
): Promise<{ items: BoardTemplate[]; next: number | undefined }> {
  const size = shape === 'fits' ? selectedFrame(editor, frame)?.getTemplateSize?.() : undefined;
  const { cards, next } = await templates.list(frame, { q, shape: shape === 'fits' && !size ? '' : shape, size, cursor, limit });
  const items = cards.map(({ category, slug, v, name, size: [w, h], thumb }) => {
    const address = templates.base(frame) + thumb;
    const known = { id: `f:${frame}:${category}/${slug}/${v}`, name: name || slug, thumbnailURL: address, imageURL: address };
    return Object.assign(new QZ_StoreTemplate(), known, { type: `${w} × ${h}`, template: { frame, category, slug, v, name } });
  });
  return { items, next };
}

/** The selected frame takes it, where there is one and the user names no place; otherwise it comes as a new frame, and the view goes there. */
export async function useFrameTemplate(editor: BoardController, template: TemplateReference, x?: number, y?: number): Promise<void> {
  const selected = x === undefined ? selectedFrame(editor, template.frame) : undefined;
  if (selected) return templates.use(selected, template);
  const placed = await templates.place(editor, templateComponents[template.frame], template, x, y);
  if (placed) editor.flyToComp(placed);
}
