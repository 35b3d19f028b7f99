import { nothing } from 'lit';
import { QZ_DerezManager } from '#common/managers.ts';
import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import { inNextFrame } from '#common/utils/next-frame.ts';
import { readStored, writeStored } from '#common/utils/storage.ts';
import { isDialogOpen } from '#common/widgets/dialog.ts';
import { notice } from '#common/widgets/notice.ts';
import type { WhatsNewRecord } from '#contract/records/LandingRecord.ts';
import type { EditorController } from '#editor/canvas/EditorController.ts';
import { newsBefore } from '../handoff.ts';
import { isNew } from './is-new.ts';
import type { QZ_WhatsNewCard } from './QZ_WhatsNewCard.ts';

/** The window asks the service once, for all its projects. */
const copyKey = 'qzWSWhatsNew';

/** Decides when the what's-new card shows, and remembers that the user has closed it. */
export class WhatsNew {
  private card?: QZ_WhatsNewCard;

  constructor(private readonly editor: EditorController) {
    if (newsBefore()) void this.goOn();
  }

  /** Unasked it comes only on a project that is not just beginning, and only with something new. */
  schedule(): void {
    if (!qz_main.WORKSPACE_WINDOW || !qz_main.IDEAMODE || qz_main.NEWPROJECT) return;
    const timer = setTimeout(async () => {
      const data = await fetchWhatsNew();
      if (!this.card && data?.entries.some((entry) => isNew(entry, data)) && !isDialogOpen()) await this.show(data);
    }, 2000);
    this.editor.lifetime.addEventListener('abort', () => clearTimeout(timer));
  }

  async openWhatsNew(): Promise<void> {
    const data = await fetchWhatsNew();
    if (!data) return notice('There is no news.');
    await this.show(data);
    inNextFrame(() => document.getElementById('qzWhatsNew')?.focus());
  }

  draw(): unknown {
    return this.card?.draw() ?? newsBefore() ?? nothing;
  }

  /** The card that was open on the project before stays open, at its entry. */
  private async goOn(): Promise<void> {
    const data = await fetchWhatsNew();
    if (data) await this.show(data, Number(newsBefore()?.dataset.index));
    else newsBefore()?.remove();
  }

  private async show(data: WhatsNewRecord, index = 0): Promise<void> {
    const { QZ_WhatsNewCard } = await import('./QZ_WhatsNewCard.ts');
    this.card ??= new QZ_WhatsNewCard(this.editor, (since) => {
      writeStored(copyKey, { ...data, since }, 'sessionStorage');
      QZ_DerezManager.closeWhatsNew(QZ_UserSession.getUser(), since).catch(() => {});
    });
    this.card.show(data, index);
  }
}

async function fetchWhatsNew(): Promise<WhatsNewRecord | undefined> {
  const copy = readStored<WhatsNewRecord>(copyKey, 'sessionStorage');
  const data = copy ?? (await QZ_DerezManager.getWhatsNew(QZ_UserSession.getUser()).catch(() => null));
  if (!data?.entries?.length) return undefined;
  writeStored(copyKey, data, 'sessionStorage');
  return data;
}
