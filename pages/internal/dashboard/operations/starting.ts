import { askForTour } from '#subjects/workspaces/new-wireframe.ts';
import type { QZ_Main } from '../QZ_Main.ts';

/** Helps the user to begin. None of it is needed for the first picture of the window, so its code loads later. */
export const startingOperations = {
  async loadLabelsAndTemplates(): Promise<void> {
    const { atelionController: atelion, dashboardController: dashboard } = this;
    const [{ ProjectLabelController }, { TemplateGallery }] = await Promise.all([
      import('#atelion/labels/ProjectLabelController.ts'),
      import('../TemplateGallery.ts'),
    ]);
    dashboard.gallery = new TemplateGallery(
      async (template) => (await dashboard.projectController.creator()).openNewProjectScreen(template),
      () => this.redraw(),
    );
    atelion.projectLabels = new ProjectLabelController(atelion);
    await atelion.projectLabels.listLabels();
    // A user who presses "New project" types its name at once.
    await dashboard.projectController.creator();
  },

  async openTour(): Promise<void> {
    const { ProductTourController } = await import('../tour/ProductTourController.ts');
    this.productTourController ??= new ProductTourController(this);
    await this.productTourController.openTourModal('dashboard');
  },

  startDrawingTour(): Promise<void> {
    askForTour();
    return this.dashboardController.projectController.startWireframe();
  },

  /** The page as another window's create dialog, for the workspace that its address names. Only a page of ours hears how it ends. */
  async runCreateFrame(): Promise<void> {
    const { atelionController: atelion, dashboardController: dashboard } = this;
    const tell = (cmd: string) => parent.postMessage({ cmd }, location.origin);
    const [creator] = await Promise.all([dashboard.projectController.creator(), dashboard.fetchDashboardData(), this.connectNotices()]);
    atelion.followNotices();
    atelion.selectAtelion(this.detectURLPath().spaceid);
    this.HOME = !atelion.selectedAtelion;
    tell('createmodalloaded');
    tell((await creator.openCreateDialog()) ? 'createmodalprojectcreated' : 'closecreatemodal');
  },
} satisfies ThisType<QZ_Main>;
