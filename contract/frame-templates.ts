import { z } from 'zod';
import { id, text } from './shapes.ts';

/** The kinds of frames that take templates, by the names under which these are kept. */
export const templateFrames = ['design', 'wireframe', 'videomaker'] as const;
export type TemplateFrame = (typeof templateFrames)[number];

/** GET lists templates; with "/categories" their categories, and POST "/staff" is for those who look after them. */
export const frameTemplatesPath = '/call/api/templates';

/** The folder of a frame's templates in the asset store. Each version has a folder there: "CATEGORY/SLUG/v1/". */
export const frameTemplateFolder = (frame: string): string => `app/lattico/${frame}/templates/`;

/** A category or template, as part of an address. */
const slug = z.string().regex(/^[a-z\d-]{1,80}$/);
const frame = z.enum(templateFrames);
/** A side in an address, in units of the frame. */
const side = z.coerce.number().positive().max(100_000).optional();

/** "fits" asks for those of the same proportions as `w` and `h`. */
export const templateShapes = ['fits', 'square', 'upright', 'wide'] as const;

export const templateQuery = {
  frame,
  /** Several have commas between them. */
  category: text.default(''),
  q: text.default(''),
  shape: z.enum(templateShapes).or(z.literal('')).default(''),
  w: side,
  h: side,
  cursor: z.coerce.number().int().nonnegative().default(0),
  limit: z.coerce.number().int().min(1).max(100).default(24),
};

export const categoriesQuery = { frame, w: side, h: side };

const entry = {
  frame,
  name: z.string().trim().min(1).max(120),
  category: slug,
  /** Makes the category, unless there is one. */
  categoryName: z.string().trim().max(80).default(''),
  group: z.string().trim().max(80).default(''),
  tags: text.default(''),
};

/** What staff can do with the templates of frames; each request is posted with its `action`. */
export const staffActions = {
  categories: z.object({ frame }),
  get: z.object({ frame, slug }),
  edit: z.object({ ...entry, slug }),
  /** Offers a template. The picture is a PNG in base64, or was exported under the id `shot`, with the title bar of the frame at its top. */
  submit: z.object({
    ...entry,
    page: z.record(z.string(), z.unknown()),
    w: z.number().nonnegative(),
    h: z.number().nonnegative(),
    picture: z.string().default(''),
    preview: z.string().default(''),
    shot: id.optional(),
    cropTop: z.number().nonnegative().max(1000).default(0),
  }),
  status: z.object({ frame, slug, status: z.enum(['published', 'draft']) }),
};

export type StaffAction = keyof typeof staffActions;
export type StaffFields<Action extends StaffAction> = z.input<(typeof staffActions)[Action]>;

export interface StaffAnswers {
  categories: { categories: CuratorCategory[] };
  get: { template: CuratorTemplate };
  edit: { slug: string };
  submit: { slug: string };
  status: { status: TemplateStatus };
}

export type TemplateStatus = 'published' | 'draft';

export interface TemplateCategory {
  id: string;
  name: string;
}

export interface CuratorCategory extends TemplateCategory {
  groups: string[];
}

export interface CuratorTemplate {
  name: string;
  tags: string;
  category: string;
  group: string;
  status: TemplateStatus;
}

export interface CategoriesAnswer {
  categories: TemplateCategory[];
  /** Whether some have the proportions that were asked for. */
  fits: boolean;
  /** The user looks after the templates. */
  staff: boolean;
}

export interface TemplateCard {
  category: string;
  slug: string;
  v: number;
  name: string;
  group: string;
  /** The size in units of the frame. */
  size: [w: number, h: number];
  /** The path of the picture in the folder of the frame's templates. */
  thumb: string;
  /** Only staff see it. */
  isDraft?: true;
}

export interface TemplatesAnswer {
  cards: TemplateCard[];
  /** The cursor of the next page. */
  next?: number;
}

/** Names a template among all of its kind of frame. */
export interface TemplateReference {
  frame: TemplateFrame;
  category: string;
  slug: string;
  v?: number | string;
  name?: string;
}
