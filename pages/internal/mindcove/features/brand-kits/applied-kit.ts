import { type BrandKit, brandInstructions, logoKinds, logoOf } from '../../../../../contract/brand-kits.ts';
import type { QZ_Image } from '../../../common/records/QZ_Image.ts';

/** A kit as it goes with requests. */
export interface AppliedKit {
  readonly id: string;
  readonly name: string;
  readonly instructions: string;
  /** Its logos, as pictures of the project. */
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
    const logo = logoOf(kit, kind);
    if (logo && place) placed[kind] = await place(logo);
  }
  return {
    ...{ id: kit.id, name: kit.name, instructions: brandInstructions(kit) },
    ...{ logo: placed.main ?? null, logoDark: placed.dark ?? null, logoIcon: placed.icon ?? null },
    ...{ logoThumb: logoOf(kit, 'main')?.url ?? '', source: JSON.stringify(kit), note: null },
  };
}

/** What a request carries of a kit. A logo that the user has chosen for it keeps its place. */
export function brandFields({ id, name, instructions, logo, logoDark, logoIcon }: AppliedKit, hasLogo = false): Record<string, unknown> {
  const kit = { brandKit: { id, name, instructions } };
  if (!logo || hasLogo) return kit;
  return { ...kit, ...logoFields('brandLogo', logo), ...logoFields('brandLogoDark', logoDark), ...logoFields('brandLogoIcon', logoIcon) };
}

/** A logo, by the name of its fields. */
export const logoFields = (name: string, logo: QZ_Image | null) =>
  logo && { [`${name}Url`]: logo.imageURL, [`${name}Id`]: logo.id, [`${name}W`]: logo.width || 0, [`${name}H`]: logo.height || 0 };
