/*
 * Writes a timeline as CSV with a row for each event, or as indented JSON of the whole document.
 */
import { writeCSV } from '#common/utils/csv.ts';
import type { Timeline, TimelineEvent } from '#contract/powerups/timeline.ts';

/** Writes the events as CSV, in the stored order. */
export function generateCSV({ events, settings }: Timeline): string {
  return writeCSV<TimelineEvent>(
    {
      Title: ({ title }) => title,
      // Cuts off a time: "2024-03-05T10:00" gives "2024-03-05", while "2024-03" stays whole.
      Date: ({ date }) => /^\d{4}-\d\d-\d\d/.exec(date ?? '')?.[0] ?? date,
      ...(settings.labelType === 'label' && { Label: ({ labelValue }: TimelineEvent) => labelValue }),
      Description: ({ description }) => description,
    },
    events,
  );
}

export const generateJSON = (timeline: Timeline): string => JSON.stringify(timeline, null, 2);
