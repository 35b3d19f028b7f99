/*
 * Lists three planning components as plain data, each with its class name, label, related words
 * and two SVG paths.
 */
import { type Family, kind } from '../base/family.ts';

/**
 * Both paths of an entry share one coordinate system, so a frame and its boxes must move together:
 * the first Kanban column starts at x 14.5, its cards at 18.
 */
export default {
  order: 90,
  groups: {
    Planning: [
      kind(
        'QZ_Kanban_ID',
        'Kanban board',
        'power-up tasks cards lists columns backlog sprint to do',
        'M14.5 8.5h20v39h-20zM38.5 8.5h20v21h-20zM62.5 8.5h20v30h-20z',
        'M18 13h13v6h-13zM18 22h13v6h-13zM18 31h13v6h-13zM42 13h13v6h-13zM66 13h13v6h-13zM66 22h13v6h-13z',
      ),
      kind(
        'QZ_Calendar_ID',
        'Calendar',
        'power-up events month week day year agenda schedule ical',
        'M20.5 8.5h56v39h-56zM20.5 17.5h56M20.5 27.5h56M20.5 37.5h56M34.5 17.5v30M48.5 17.5v30M62.5 17.5v30',
        'M23 21h9v4h-9zM51 31h9v4h-9zM37 41h9v4h-9z',
      ),
      kind(
        'QZ_Swimlane_ID',
        'Swimlane',
        'power-up lanes rows process flow pool',
        'M14.5 8.5h68v39h-68zM14.5 21.5h68M14.5 34.5h68M24.5 8.5v39',
        'M30 12h12v6h-12zM47 25h12v6h-12zM64 38h12v6h-12z',
      ),
    ],
  },
} satisfies Family;
