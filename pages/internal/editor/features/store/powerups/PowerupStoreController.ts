import { QZ_PowerupManager } from '#common/managers.ts';
import { tellProblem } from '#common/problems.ts';
import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import { QZ_Powerup, QZ_PowerupScreenshot } from '#common/records/catalogue.ts';
import { display_ActionIndicator } from '#common/utils/notices.ts';
import type { EditorController } from '#editor/canvas/EditorController.ts';

/** How many the first view of the store shows. */
const latest = 10;

/** The power-ups that the store offers, `qz_main.powerupStoreController`. */
export class PowerupStoreController {
  /** All power-ups of the store, in the service's order. */
  powerupStoreCollection: QZ_Powerup[] | null = null;
  listedAllPowerups = false;
  powerupStoreDiscoverCollection: QZ_Powerup[] | null = null;
  /** The screenshots by the id of their power-up, in their order. */
  readonly powerupScreenshotsCollection = new Map<string, QZ_PowerupScreenshot[]>();

  constructor(private readonly editor: EditorController) {}

  /** The store on its power-ups. */
  async openPowerupStore(): Promise<void> {
    await (await this.editor.use('storeController'))?.openStore('powerup');
  }

  /** Fetches all of them once in a window, and the project's. False when that fails, which the user is told. */
  async fetchPowerupData(): Promise<boolean> {
    if (this.listedAllPowerups) return true;
    void this.installed();
    const found = await list(null);
    if (!found) return false;
    this.powerupStoreCollection = found;
    this.listedAllPowerups = true;
    return true;
  }

  async listLatestPowerups(): Promise<boolean> {
    void this.installed();
    if (!this.powerupStoreDiscoverCollection?.length) this.powerupStoreDiscoverCollection = (await list(latest)) ?? null;
    return this.powerupStoreDiscoverCollection !== null;
  }

  getPowerupObj(id: string): QZ_Powerup | null {
    const both = [...(this.powerupStoreCollection ?? []), ...(this.powerupStoreDiscoverCollection ?? [])];
    return both.find((powerup) => powerup.id === id) ?? null;
  }

  /** Fetches them once for each power-up. */
  async listPowerupScreenshots({ id }: QZ_Powerup): Promise<boolean> {
    if (this.powerupScreenshotsCollection.has(id)) return true;
    const found = await QZ_PowerupManager.listscreenshots(QZ_UserSession.getUser(), id).catch(() => null);
    if (!found) display_ActionIndicator('Error in obtaining screenshots');
    else
      this.powerupScreenshotsCollection.set(
        id,
        found.map((record) => new QZ_PowerupScreenshot().cast(record)),
      );
    return found !== null;
  }

  /** Gives the project a power-up, and opens it in the panel. False for one that the store does not have. */
  async installPowerup(event: Event | null, id: string): Promise<boolean> {
    event?.stopPropagation();
    const { editor } = this;
    if (!this.getPowerupObj(id) && !(await this.fetchOne(id))) return false;
    try {
      await QZ_PowerupManager.installPowerup(QZ_UserSession.getUser(), id, editor.projectObj?.id ?? '');
    } catch (error) {
      tellProblem(error);
      return true;
    }
    qz_main.rtc?.announce('installedPowerups', {});
    qz_main.storeController?.closeStore();
    const powerups = await editor.use('powerupController');
    await powerups?.getInstalledPowerups();
    powerups?.openInPanel(id);
    return true;
  }

  /** Forgets the lists after staff have changed the store. */
  forget(): void {
    this.powerupStoreCollection = null;
    this.listedAllPowerups = false;
    this.powerupStoreDiscoverCollection = null;
    this.powerupScreenshotsCollection.clear();
  }

  private async fetchOne(id: string): Promise<boolean> {
    const record = await QZ_PowerupManager.getPowerupById(QZ_UserSession.getUser(), id).catch(() => null);
    if (record) this.powerupStoreCollection = [new QZ_Powerup().cast(record)];
    return record !== null;
  }

  /** Cards say which the project has. */
  private async installed(): Promise<void> {
    const powerups = await this.editor.use('powerupController');
    if (powerups && !powerups.installedPowerupsCollection) await powerups.getInstalledPowerups();
  }
}

async function list(limit: number | null): Promise<QZ_Powerup[] | undefined> {
  const records = await QZ_PowerupManager.listAllPowerups(QZ_UserSession.getUser(), limit).catch(() => null);
  if (!records) display_ActionIndicator('Error: Could not fetch powerups');
  return records?.map((record) => new QZ_Powerup().cast(record));
}

declare global {
  interface QZ_Main {
    powerupStoreController?: PowerupStoreController;
  }
}
