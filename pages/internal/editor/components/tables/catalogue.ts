/*
 * Lists a single table kind, QZ_AdvancedDataGrid, under 'Grid and charts', with its title, search
 * words and drawing paths.
 */
import { type Family, kind } from '../base/family.ts';

export default {
  order: 40,
  groups: {
    'Grid and charts': [
      kind(
        'QZ_AdvancedDataGrid',
        'Grid',
        'table data rows columns cells',
        'M20.5 11.5h55v33h-55zM20.5 33.5h55M39.5 22v22M57.5 22v22',
        'M20 11h56v11h-56z',
      ),
    ],
  },
} satisfies Family;
