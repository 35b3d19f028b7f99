import type { FontFields, InitFields } from '../../../../../../contract/powerups/frame.ts';
import { type FontChoice, fontFamilyOf, isKnownFont, loadFonts } from '../../../../common/fonts/local-fonts.ts';
import { QZ_Global } from '../../../../common/QZ_Global.ts';
import { projectFolders, projectMembers, signedInMember } from '../base/project.ts';

/** What the first message to a page says of the window. */
export function windowFields() {
  const project = qz_main.editorController?.projectObj;
  return {
    ...{ public: qz_main.PUBLIC === true, INTEGRATION: qz_main.INTEGRATION === true, INTEGRATION_TYPE: qz_main.INTEGRATION_TYPE ?? '' },
    ...{ projectid: project?.id ?? '', company: project?.company ?? '', s3bucket: QZ_Global.getS3Bucket(), ...projectFolders() },
    ...{ collaborators: projectMembers(), fullname: signedInMember().name, newdoc: false as const },
    ...{ renderMode: qz_main.RENDER === true, FILEMODE: qz_main.FILEMODE === true, fileProjDir: qz_main.fileProjDir ?? '' },
  } satisfies Partial<InitFields>;
}

const weights = [100, 200, 300, 400, 500, 600, 700, 800, 900];

export function fontFields(font: FontChoice & { readonly fontSize: number }): FontFields {
  const fontFamily = fontFamilyOf(font).replace(/['"]/g, '').trim();
  return { fontFamily, fontUrl: fontRequest(fontFamily), fontSize: font.fontSize };
}

function fontRequest(family: string): string {
  if (/jost/i.test(family)) return `Jost:${[...weights, ...weights.map((weight) => `${weight}italic`)].join()}`;
  if (/architects/i.test(family)) return 'Architects Daughter:100,200,400,700';
  return `${family}:${qz_main.fontController?.getGoogleFontVariants(family).join() || '400,700'}`;
}

/** A page loads the fonts that ship by itself. Web fonts and uploaded ones take the user's login, so it gets the faces of this window. */
export async function lendFont(font: FontChoice, frame: HTMLIFrameElement | null): Promise<void> {
  const family = fontFamilyOf(font);
  if (!font.isGoogleFontUsed && font.fontType !== family && isKnownFont(font)) return;
  await loadFonts([family]);
  const faces = [...document.fonts].filter((face) => face.family.replaceAll('"', '') === family);
  try {
    for (const face of faces) frame?.contentDocument?.fonts.add(face);
  } catch {
    // The face of a style sheet cannot be lent, and need not be.
  }
}
