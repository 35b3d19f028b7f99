import type { App } from '#contract/automations/catalogue.ts';
import { automationCall } from '#subjects/automations/call.ts';
import { SigningIn } from '#subjects/connected-apps/SigningIn.ts';
import type { AutomationBuilder } from './builder/AutomationBuilder.ts';
import type { QZ_AutomationsController } from './QZ_AutomationsController.ts';

export type ConnectedAppsTab = 'starts' | 'reads' | 'sends';

/** The apps that the user is signed in to, or could be. */
export class ConnectedApps extends SigningIn {
  /** The open tab of each app whose panel is open. */
  readonly panels = new Map<string, ConnectedAppsTab>();
  /** The view to which "Back" leads. */
  before: 'list' | 'start' | 'builder' | 'history' = 'list';
  /** The builder that has sent the user here, and whether its automation is to be turned on then. */
  private asking: { readonly builder: AutomationBuilder; readonly app: string; readonly turnsOn: boolean } | null = null;
  protected readonly ask = automationCall;

  constructor(private readonly page: QZ_AutomationsController) {
    super();
  }

  get all(): readonly App[] {
    return this.page.catalogue.apps;
  }

  usesOf(id: string): number {
    return this.page.automations.filter(({ sourceApp, then }) => sourceApp === id || then?.app === id).length;
  }

  /** One that the user's automations wait for. */
  wantsUser({ id, connected, expired }: App): boolean {
    return expired || (!connected && this.usesOf(id) > 0);
  }

  get needsUser(): boolean {
    return this.all.some((app) => this.wantsUser(app));
  }

  open(id = '', withForm = false): void {
    const { page } = this;
    // The builder that has led here still waits after a wrong password.
    if (page.view !== 'apps') {
      this.before = page.view;
      this.asking = null;
    }
    this.leaving = '';
    const app = this.all.find((each) => each.id === id);
    if (withForm && app) this.connect(app);
    else if (id) this.panels.set(id, this.panels.get(id) ?? 'starts');
    page.enter('apps');
    if (!id) return;
    requestAnimationFrame(() => {
      const row = document.querySelector(`#qzAutomations [data-app="${CSS.escape(id)}"]`);
      row?.scrollIntoView({ block: 'center' });
    });
  }

  /** The builder goes on when the user is signed in. */
  openFor(builder: AutomationBuilder, { id }: App, turnsOn: boolean): void {
    this.open(id, true);
    this.asking = { builder, app: id, turnsOn };
  }

  goBack(): void {
    const { before, page } = this;
    this.asking = null;
    if (before === 'builder' && page.building.builder) page.enter('builder');
    else if (before === 'history' && page.history) page.enter('history');
    else if (before === 'start') void page.openStart();
    else page.showList();
  }

  togglePanel(id: string): void {
    if (!this.panels.delete(id)) this.panels.set(id, 'starts');
    this.leaving = '';
    this.page.redraw();
  }

  /** Escape closes what is open in the view. */
  closeOpen(): boolean {
    if (this.page.view !== 'apps' || !(this.form || this.leaving)) return false;
    this.leaving = '';
    this.closeForm();
    return true;
  }

  protected override async connected(id: string, resumed: number): Promise<void> {
    const { page, asking } = this;
    await super.connected(id, resumed);
    page.building.lists.forget();
    if (asking !== this.asking) return;
    this.asking = null;
    if (asking?.app !== id) return;
    const { builder, turnsOn } = asking;
    if (page.building.builder !== builder || page.view !== 'apps') return;
    page.enter('builder');
    builder.tell({});
    if (turnsOn && builder.isNew && !builder.appToConnect) await builder.turnOn();
  }

  redraw(): void {
    this.page.redraw();
  }

  protected reload(): Promise<unknown> {
    return this.page.reload(undefined, true);
  }
}
