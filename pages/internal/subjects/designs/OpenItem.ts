import './designs.css';
import { html, nothing } from 'lit';
import { icon } from '#common/icons.ts';
import { QZ_ProjectManager } from '#common/managers.ts';
import { problemText, tellProblem } from '#common/problems.ts';
import type { QZ_Project } from '#common/records/QZ_Project.ts';
import { Unanswered } from '#common/remote.ts';
import { type Dialog, openDialog } from '#common/widgets/dialog.ts';
import { openMenu } from '#common/widgets/menu.ts';
import { notice } from '#common/widgets/notice.ts';
import { statusList } from '#contract/records/DesignFileRecord.ts';
import { endStartingMark } from '../public-page.ts';
import { mayShare, openSharing } from '../sharing/open.ts';

/** A design file or an embed in its preview, which follows what the other members do to it. */
export abstract class OpenItem<Content> {
  protected dialog?: Dialog<void>;
  private fetches = 0;
  /** How many changes are on their way to the service. */
  private saves = 0;

  constructor(readonly project: QZ_Project) {}

  get canUserModify(): boolean {
    return !qz_main.PUBLIC && this.project.permissionType !== 'Reviewer' && !this.project.readonly;
  }

  /** Ends when the preview has closed. A visitor has nothing behind it to return to. */
  async open(draw: { bar(): unknown; body(): unknown; start?(lifetime: AbortSignal): void }): Promise<void> {
    const { project } = this;
    this.take(await this.fetch());
    endStartingMark();
    await openDialog({
      get title() {
        return project.title;
      },
      stays: qz_main.PUBLIC,
      bar: (dialog) => {
        if (this.dialog) return draw.bar();
        this.dialog = dialog;
        this.follow(dialog);
        draw.start?.(dialog.lifetime);
        return draw.bar();
      },
      body: draw.body,
    });
  }

  readonly redraw = (): void => this.dialog?.redraw();

  /**
   * Fetches the item again. Of answers that cross, the one asked for last counts, and none that may lack what is being saved: that brings one
   * of its own. An item that the user may no longer see closes.
   */
  async reload(): Promise<void> {
    const turn = ++this.fetches;
    try {
      const content = await this.fetch();
      if (turn === this.fetches && this.saves === 0) this.take(content);
      this.redraw();
    } catch (error) {
      if (!(error instanceof Unanswered)) this.leave(problemText(error));
    }
  }

  /** Whether the service has taken it. If not, the user reads why and sees again what the service has. */
  async save(call: Promise<unknown>, announce: () => Promise<void>): Promise<boolean> {
    this.fetches++;
    this.saves++;
    this.redraw();
    const isSaved = await call.then(
      () => true,
      (error) => Boolean(tellProblem(error)),
    );
    this.saves--;
    await this.reload();
    if (isSaved) void announce().catch(tellProblem);
    return isSaved;
  }

  /** The status and its menu. A user who may not change it sees it only if there is one. */
  statusMenu(status: string | null, change: (status: string) => void, opening?: () => void): unknown {
    if (!this.canUserModify && !status) return nothing;
    const color = statusList.find(({ title }) => title === status)?.color;
    const open = ({ currentTarget }: Event) => {
      opening?.();
      const items = statusList.map(({ title }) => ({ label: title, checked: title === status, run: () => change(title) }));
      openMenu(currentTarget as HTMLElement, items);
    };
    return html`<button class="qz-btn design-status" aria-haspopup="menu" ?disabled=${!this.canUserModify} @click=${open}>
      <i style="background: ${color ?? 'var(--qz-line-2)'}"></i><span class="qz-grow">${status || 'Select approval status'}</span>
      ${this.canUserModify ? icon('chevron-down') : nothing}
    </button>`;
  }

  shareButton(): unknown {
    if (qz_main.PUBLIC || !mayShare(this.project)) return nothing;
    const share = () => {
      this.dialog?.close();
      void openSharing({ project: this.project });
    };
    return html`<button class="qz-btn" @click=${share}>${this.project.share ? icon('world') : nothing}Share</button>`;
  }

  protected abstract fetch(): Promise<Content>;
  protected abstract take(content: Content): void;

  private follow({ lifetime }: Dialog<void>): void {
    const { dashboardRtcController: channel } = qz_main;
    channel?.onJoin(() => void this.reloadRights(), lifetime);
    channel?.follow(({ cmd, project, space, designFile }) => {
      const isOfItem = (project ?? (designFile as { id: string } | undefined))?.id === this.project.id;
      const isOfSpace = !project && space?.id === this.project.spaceId;
      if ((isOfItem && cmd === 'atelionproject_delete') || (isOfSpace && cmd === 'atelion_delete'))
        return this.leave(`“${this.project.title}” is no longer here.`);
      if (isOfItem && cmd === 'atelionproject_rename') this.project.title = project?.title ?? this.project.title;
      const isOfRights = (isOfItem || isOfSpace) && /(collaborator|teammember|lock|move)$/.test(cmd);
      if (isOfRights) void this.reloadRights();
      else if (isOfItem) void this.reload();
    }, lifetime);
  }

  /** A role or a lock changes what the preview offers. */
  private async reloadRights(): Promise<void> {
    const item = await QZ_ProjectManager.getProjectInfoData(null, this.project.id).catch(() => null);
    if (item) Object.assign(this.project, { permissionType: item.permissionType, readonly: item.readonly, spaceId: item.spaceId });
    await this.reload();
  }

  private leave(reason: string): void {
    this.dialog?.close();
    notice(reason);
  }
}
