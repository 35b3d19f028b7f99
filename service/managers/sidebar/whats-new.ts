import type { WhatsNewRecord } from '#contract/records/LandingRecord.ts';

/** The card shows again to everybody who closed it, or joined, before the day of the first entry. */
export const whatsNew: Omit<WhatsNewRecord, 'since'> = {
  v: '1',
  entries: [
    {
      day: '2026-12-01',
      title: 'All your boards in one window',
      text: 'Click a board in the sidebar to go there, or hold Shift for a window of its own. A double click renames it.',
    },
    {
      day: '2026-12-01',
      title: 'Kanban boards',
      text: 'Plan the work beside your ideas, with cards, owners and due dates.',
      action: { add: 'QZ_Kanban_ID' },
    },
    {
      day: '2026-12-01',
      title: 'Team chat',
      text: 'Talk with everybody on the board, and point at what you mean.',
      action: { press: 'qzTeamChatBtn' },
    },
  ],
};
