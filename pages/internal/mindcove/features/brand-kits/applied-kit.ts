import type { QZ_Image } from '#common/records/QZ_Image.ts';
import { localAIConnected } from '#common/utils/ai.ts';
import { type BrandKit, brandInstructions, kitLogoOf, logoKinds } from '#contract/brand-kits.ts';

/** A kit as it goes with requests. */
export interface AppliedKit {
  readonly id: string;
  readonly name: string;
  readonly instructions: string;
  /** The logo, as a picture of the project. */
  readonly logo: QZ_Image | null;
  readonly logoDark: QZ_Image | null;
  readonly logoIcon: QZ_Image | null;
  readonly logoThumb: string;
  /** The kit from which it was made, as JSON. */
  readonly source: string;
  /** What the user should know of its use, if anything. */
  readonly note: string | null;
}

/** Brings the logos into the project, one after the other. The first that fails ends it. */
export async function appliedKit(
  kit: BrandKit,
  place?: ((logo: BrandKit['logos'][number]) => Promise<QZ_Image>) | undefined,
): Promise<AppliedKit> {
  const placed: Partial<Record<(typeof logoKinds)[number], QZ_Image>> = {};
  for (const kind of logoKinds) {
    const logo = kitLogoOf(kit, kind);
    if (logo && place) placed[kind] = await place(logo);
  }
  return {
    id: kit.id,
    name: kit.name,
    instructions: brandInstructions(kit),
    logo: placed.main ?? null,
    logoDark: placed.dark ?? null,
    logoIcon: placed.icon ?? null,
    logoThumb: kitLogoOf(kit, 'main')?.url ?? '',
    source: JSON.stringify(kit),
    note: null,
  };
}

/** The text that the AI reads of a kit. The user's own agent also hears where the logos lie: it may draw with them itself. */
export function kitWords({ instructions, logo, logoDark, logoIcon }: AppliedKit): string {
  if (!logo || !localAIConnected()) return instructions;
  return [
    instructions,
    `Brand logo image: ${logo.imageURL}. Wherever a logo appears, use this exact image. Never redraw it.`,
    logoDark && `On dark backgrounds use this version of the logo instead: ${logoDark.imageURL}.`,
    logoIcon &&
      `Where a small square mark fits better, such as an app icon, avatar or favicon, use the brand's icon: ${logoIcon.imageURL}.`,
  ]
    .filter(Boolean)
    .join('\n');
}

/** The fields of a request that carry a kit. A logo that the user has chosen for it keeps its place. */
export function brandFields(applied: AppliedKit, hasLogo = false): Record<string, unknown> {
  const { id, name, source, logo, logoDark, logoIcon } = applied;
  const kit = { brandKit: { id, name, instructions: kitWords(applied), ...(localAIConnected() && { look: lookIn(source) }) } };
  if (!logo || hasLogo) return kit;
  return { ...kit, ...logoFields('brandLogo', logo), ...logoFields('brandLogoDark', logoDark), ...logoFields('brandLogoIcon', logoIcon) };
}

function lookIn(source: string) {
  const { colors, headingFont, bodyFont, notes } = JSON.parse(source) as BrandKit;
  return { colors, headingFont, bodyFont, notes };
}

/** A logo, by the name of its fields. */
export const logoFields = (name: string, logo: QZ_Image | null) =>
  logo && { [`${name}Url`]: logo.imageURL, [`${name}Id`]: logo.id, [`${name}W`]: logo.width || 0, [`${name}H`]: logo.height || 0 };
