import { z } from 'zod';
import { type BrandKit, mostBrandColors } from './brand-kits.ts';
import type { ImageRecord } from './records/ImageRecord.ts';
import { flag, id, longText, projectId, text } from './shapes.ts';

const color = z.object({
  name: z.string().max(60),
  hex: z
    .string()
    .regex(/^#([\da-f]{3,4}|[\da-f]{6}|[\da-f]{8})$/i)
    .meta({ examples: ['#0a7ea4'] }),
});

/** One that the kit has already, by its id, or a new one as a data address. */
const logo = z.union([
  z.object({ id, dark: flag.default(false), icon: flag.optional() }),
  z.object({ name: text, dataUrl: longText, dark: flag.default(false), icon: flag.optional() }),
]);

const fields = {
  name: z.string().trim().max(100),
  colors: z.array(color).max(mostBrandColors).readonly(),
  headingFont: z.string().max(100),
  bodyFont: z.string().max(100),
  notes: z.string().trim().max(4000),
};

/** A kit to be saved. The `id` of a new one is empty. */
const kit = z.object({ id: z.union([z.literal(''), id]), ...fields, logos: z.array(logo).max(3).readonly() });

/** What the user began with: whatever they have not changed since stays as others have it now. */
const before = z.object({
  ...fields,
  logos: z
    .array(z.object({ id, dark: flag.default(false), icon: flag.optional() }))
    .max(3)
    .readonly(),
});

/** Each is posted as JSON, with the user's `username`, `password` and `company` beside its fields. */
export const brandActions = {
  /** Lists the kits of the project's team, if the user is in that, and otherwise the user's own. */
  list: { projectid: projectId },
  /** Brings a logo into the image library of a project. */
  place: { kitId: id, logoId: id, projectid: projectId },
  /** Reads the brand of a web site. */
  fromsite: { url: z.string().trim().min(1).max(2000) },
  /** A new kit gets the id `newid`, which makes saving idempotent: one whose answer was lost, and that is sent again, is not made twice. */
  save: { kit, before: before.optional(), projectid: projectId.optional(), newid: id.optional() },
  delete: { id },
};

export type BrandAction = keyof typeof brandActions;
export type BrandFields<Action extends BrandAction> = z.input<z.ZodObject<(typeof brandActions)[Action]>>;
export type KitPayload = z.output<typeof kit>;
export type KitBefore = z.output<typeof before>;

export interface SiteLogo {
  readonly name: string;
  readonly dataUrl: string;
}

/** What a web site tells of a brand. */
export interface SiteBrand {
  readonly name: string;
  /** Empty without a model that could describe it. */
  readonly voice: string;
  readonly colors: readonly string[];
  readonly fonts: readonly string[];
  readonly logo?: SiteLogo;
  readonly logoDark?: SiteLogo;
  readonly logoIcon?: SiteLogo;
}

/** A refusal is `{ error }`, with the `field` of the kit that it is about. Dates are texts here. */
export interface BrandAnswers {
  list: { kits: BrandKit[]; canManage: boolean };
  place: { image: Omit<ImageRecord, 'createDate'> & { createDate: string } };
  fromsite: SiteBrand;
  save: { kit: BrandKit };
  delete: { id: string };
}
