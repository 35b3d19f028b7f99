import { notice } from '#common/widgets/notice.ts';
import type { TargetSpace } from '#contract/automations/places.ts';
import type { AutomationRun } from '#contract/automations/run.ts';
import type { Notice } from '#contract/notices/channel.ts';
import type { AutomationLink } from '#editor/window/automation-links.ts';
import { automationCall } from '#subjects/automations/call.ts';
import { desktopNotice } from '#subjects/notices/desktop-notice.ts';
import type { NoticeChannel } from '#subjects/notices/NoticeChannel.ts';
import type { QZ_WorkspaceSidebarController } from '../QZ_WorkspaceSidebarController.ts';

interface Listed {
  readonly id: string;
  readonly name: string;
}

/** The user's automations have a group of their own. Their view tells it what it shows, and lists them anew after each change. */
export const sidebarAutomationOperations = {
  /** The view may have the list already. */
  async fetchAutomations(known?: readonly Listed[]): Promise<void> {
    const list = known ?? (await automationCall('list', {}).catch(() => null))?.automations;
    if (!list) return;
    this.state.automations = list.map(({ id, name }) => ({ id, name }));
    this.render();
  },

  /** Notes that the automations cover the project, which is then not the chosen row. `id` is the automation that shows alone. */
  automationsShown(isShown: boolean, id = ''): void {
    this.shownAutomation = isShown ? id : null;
    this.redraw();
  },

  /** A run of one of them has ended. */
  followRuns(channel: NoticeChannel): void {
    const tell = ({ text, automation, ...ended }: Notice) => {
      const [run, { qz_automationsHost: view }] = [ended.run as AutomationRun, qz_main];
      void view?.refresh();
      // The project that it has made is listed like any other.
      if (run.boardId) this.refreshSoon();
      if (!text || !(view ? view.hears(String(automation), run) : run.triggerKind !== 'manual')) return;
      const open = async () => (await this.editor.use('qz_automationsHost'))?.openBoard(run);
      notice(String(text), { icon: 'bolt', ...(run.boardId && { action: 'Open', run: () => void open() }) });
      if (qz_main.WORKSPACE_WINDOW && !document.hasFocus()) desktopNotice('Automations', String(text), open);
    };
    channel.follow({ automationended: tell });
  },

  async openAutomations(link: AutomationLink = {}): Promise<void> {
    (await this.editor.use('qz_automationsHost'))?.open(link);
  },

  /** Makes a space for private boards, so that an automation can name it. */
  async makePrivateSpace(): Promise<void> {
    const [first] = this.listing.createTargets();
    if (first) await this.withTargetSpace(first);
  },

  /** The spaces in which a new project can be made. */
  boardTargets(): TargetSpace[] {
    return this.listing.createTargets().map(({ spaceid, title, gid }) => ({ spaceid, title, gid }));
  },
} satisfies ThisType<QZ_WorkspaceSidebarController>;
