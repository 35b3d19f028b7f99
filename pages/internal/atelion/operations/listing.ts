import { QZ_AtelionManager } from '#common/managers.ts';
import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import { QZ_Atelion } from '#common/records/QZ_Atelion.ts';
import { notice } from '#common/widgets/notice.ts';
import type { AtelionRecord } from '#contract/records/AtelionRecord.ts';
import { matchesSearch } from '#contract/search.ts';
import type { AtelionController } from '../AtelionController.ts';

const isOwned = ({ clientid }: QZ_Atelion) => clientid === QZ_UserSession.getUser().company;

/** The filters of the list, with the workspaces that each admits. */
export const spaceFilters = {
  all: { label: 'All Spaces', admits: ({ isdeleted }: QZ_Atelion) => !isdeleted },
  owned: { label: 'Owned spaces', admits: (space: QZ_Atelion) => !space.isdeleted && isOwned(space) },
  shared: { label: 'Shared spaces', admits: (space: QZ_Atelion) => !space.isdeleted && (space.builtIn || !isOwned(space)) },
  public: { label: 'Public spaces', admits: ({ isdeleted, share, builtIn }: QZ_Atelion) => !isdeleted && (share || builtIn) },
  trash: { label: 'Deleted spaces', admits: ({ isdeleted, builtIn }: QZ_Atelion) => isdeleted && !builtIn },
};
export type SpaceFilter = keyof typeof spaceFilters;

/** The list of workspaces: filling, filtering and ordering it. */
export const spaceListingOperations = {
  /** A workspace that was listed before keeps its record, with the items that are loaded. */
  fetchAtelionData(spaces: AtelionRecord[]): void {
    const { showDefaultSpace } = this.main.dashboardController;
    this.atelionCollection = spaces
      .filter(({ id }) => id !== 'default' || showDefaultSpace)
      .sort((one, other) => one.sort - other.sort)
      .map((space) => {
        const known = this.getAtelion(space.id) ?? new QZ_Atelion();
        return known.cast({ ...space, collaborators: known.collaborators });
      });
    void this.projectLabels?.listLabels();
    const { selectedAtelion: selected, main } = this;
    if (main.HOME || !selected) return;
    if (this.atelionCollection.includes(selected) && !selected.isdeleted) void this.fetchSpaceProjects(selected);
    else this.closeAtelion();
  },

  getAtelion(id: string): QZ_Atelion | undefined {
    return this.atelionCollection.find((space) => space.id.toLowerCase() === id.toLowerCase());
  },

  filterSpace(filter: SpaceFilter): void {
    this.currentFilterType = filter;
    this.main.redraw();
  },

  /** What the list shows; the trash has a place of its own. */
  get shownSpaces(): QZ_Atelion[] {
    const { admits } = spaceFilters[this.currentFilterType];
    const term = this.globalSearchText.trim();
    return this.atelionCollection.filter((space) => space.id !== 'trash' && admits(space) && matchesSearch(space.title, term));
  },

  /** Takes the new order of the whole list and saves it; the user's other dashboards hear which one was moved. */
  async sortAtelionHandler(spaces: QZ_Atelion[], moved?: QZ_Atelion): Promise<void> {
    if (this.currentFilterType !== 'all' || this.globalSearchText) {
      notice("Spaces can be only sorted in 'All spaces' filter");
      return;
    }
    this.atelionCollection = spaces;
    for (const [index, space] of spaces.entries()) space.sort = index;
    this.main.redraw();
    // The items that are loaded stay here.
    const order = spaces.map((space) => new QZ_Atelion().cast(space));
    const user = QZ_UserSession.getUser();
    try {
      await this.changes.save(QZ_AtelionManager.updateAtelionSort(user, order));
      if (moved)
        this.main.dashboardRtcController.atelionSync('atelion_sort', { space: moved, sort: moved.sort, collaborators: [user.username] });
    } catch {
      notice('The order could not be saved.');
      await this.main.dashboardController.fetchDashboardData();
    }
  },
} satisfies ThisType<AtelionController>;
