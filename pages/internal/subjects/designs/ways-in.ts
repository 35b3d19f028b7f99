/*
 * Lists the ways to bring designs into a workspace, each with its label, hint, icon and a `run`
 * that imports its module only when called.
 */
import type { IconName } from '#common/icons.ts';
import type { QZ_Atelion } from '#common/records/QZ_Atelion.ts';

/** The ways by which what is made elsewhere comes into a workspace. Each loads when it is taken. */
export function waysIn(space: QZ_Atelion): { label: string; hint: string; icon: IconName; run(): Promise<unknown> }[] {
  // The files are chosen first and the upload starts once the choice has settled. The promise
  // settles with the upload, so a failure in either step reaches whoever called `run`.
  const upload = async () => {
    const { chooseDesignFiles: chooseFiles, uploadDesignFiles } = await import('./uploads.ts');
    await uploadDesignFiles(await chooseFiles(), space.id);
  };
  const embed = async () => (await import('./embeds/add-embed.ts')).createNewDesignEmbedHandler(space.id);
  const bringIn = async () => (await import('./outside/import-dialog.ts')).openThirdpartyListHandler(space);
  return [
    { label: 'Upload design files…', hint: 'Pictures, videos, sounds and PDFs', icon: 'upload', run: upload },
    { label: 'Add an embed…', hint: 'Live content of another service', icon: 'code', run: embed },
    { label: 'Import from another tool…', hint: 'Figma, Notion or Zeplin', icon: 'plug', run: bringIn },
  ];
}
