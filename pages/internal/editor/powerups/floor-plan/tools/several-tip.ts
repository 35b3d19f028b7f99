import { display_ActionIndicator } from '#common/utils/notices.ts';

const key = 'qzFloorPlanTipMulti';
const tip = 'Tip: Shift+click or Shift+drag to select several items and move them together';
let wasTold = false;

/** Once on this machine; where that cannot be kept, once in this window. */
export function tellOfSeveral(): void {
  if (wasTold) return;
  wasTold = true;
  try {
    if (localStorage.getItem(key)) return;
    localStorage.setItem(key, '1');
  } catch {
    // Then this window alone knows.
  }
  display_ActionIndicator(tip, 5000);
}
