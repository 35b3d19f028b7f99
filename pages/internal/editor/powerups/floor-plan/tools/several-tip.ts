import { display_ActionIndicator } from '#common/utils/notices.ts';
import { readStored, writeStored } from '#common/utils/storage.ts';

const key = 'qzFloorPlanTipMulti';
const tip = 'Tip: Shift+click or Shift+drag to select several items and move them together';
let wasTold = false;

/** Shows the tip about selecting several things, once on this machine; where that cannot be kept, once in this window. */
export function tellOfSeveral(): void {
  if (wasTold) return;
  wasTold = true;
  if (readStored(key)) return;
  writeStored(key, 1);
  display_ActionIndicator(tip, 5000);
}
