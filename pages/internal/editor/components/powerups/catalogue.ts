import { type Family, kind } from '../base/family.ts';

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
    ],
  },
} satisfies Family;
