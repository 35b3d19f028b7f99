import type { QZ_Main } from '../QZ_Main.ts';

/** The view that the address of the page names after its "#". */
export const routeOperations = {
  /** `/space/<id>` names an open workspace, `/ai` the start with a prompt, all else the home view. */
  detectURLPath(address: string = location.hash): { type: 'maindash' | 'space' | 'ai'; spaceid: string } {
    const parts = address.slice(address.indexOf('#') + 1).split('/');
    const spaceid = parts[parts.lastIndexOf('space') + 1] ?? '';
    if (parts.includes('space') && spaceid) return { type: 'space', spaceid };
    return { type: address.includes('#') && parts.includes('ai') ? 'ai' : 'maindash', spaceid: '' };
  },

  /** Opens the workspace that the address names, where the user has it. */
  async openRoute(): Promise<void> {
    const { atelionController: atelion } = this;
    const { spaceid } = this.detectURLPath();
    if (atelion.getAtelion(spaceid)) await atelion.openAtelionHandler(spaceid);
  },

  /** The same view opens again when the page is loaded again. */
  showRoute(route: string): void {
    history.replaceState(null, '', route ? `#${route}` : location.pathname);
  },
} satisfies ThisType<QZ_Main>;
