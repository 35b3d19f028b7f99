import type { QZ_Atelion } from '#common/records/QZ_Atelion.ts';
import type { QZ_Project } from '#common/records/QZ_Project.ts';
import type { AtelionController } from './AtelionController.ts';

export const loadTrashOperations = () => import('#subjects/workspaces/trash.ts');

/** The content of the trash, which is fetched whenever it is opened. */
export class AtelionTrashController {
  atelionTrashCollection: QZ_Atelion[] = [];
  /** The deleted projects whose workspace is not in the trash itself. */
  designProjectTrashCollection: QZ_Project[] = [];
  listing: 'loading' | 'ready' | 'failed' = 'loading';

  constructor(private readonly atelion: AtelionController) {}

  /** What is shown stays when the service does not answer. */
  async fetchSpaceTrashData(): Promise<void> {
    try {
      const { spaces, items } = await this.atelion.changes.fetch((await loadTrashOperations()).fetchTrash);
      this.atelionTrashCollection = spaces;
      this.designProjectTrashCollection = items;
      this.listing = 'ready';
    } catch {
      if (this.listing === 'loading') this.listing = 'failed';
    }
    this.atelion.main.redraw();
  }

  /** A workspace or item has left the trash. */
  drop(id: string): void {
    const stays = (entry: { id: string }) => entry.id.toLowerCase() !== id.toLowerCase();
    this.atelionTrashCollection = this.atelionTrashCollection.filter(stays);
    this.designProjectTrashCollection = this.designProjectTrashCollection.filter(stays);
  }
}
