/** A stretch of something long. */
interface Stretch {
  readonly top: number;
  readonly bottom: number;
}

/** The head of a table, which each page repeats as far as the table goes. */
export interface RepeatedHead extends Stretch {
  readonly end: number;
}

/** What a page shows below the head that it may repeat. */
export interface PageStretch extends Stretch {
  readonly head: RepeatedHead | undefined;
}

/** Where the pages end: never within what is to stay whole, unless that is higher than a page. */
export function cutPages(bottom: number, height: number, whole: readonly Stretch[], heads: readonly RepeatedHead[]): PageStretch[] {
  const pages: PageStretch[] = [];
  // What ends a fraction of a pixel later is not cut.
  const slack = 0.5;
  for (let top = 0; top < bottom - slack; ) {
    const head = heads.find((each) => each.bottom <= top + slack && top + slack < each.end);
    let end = Math.min(bottom, top + height - (head ? head.bottom - head.top : 0));
    for (let cut = end; end < bottom; end = cut) {
      for (const each of whole) if (each.top > top + slack && each.top < cut && each.bottom > cut + slack) cut = each.top;
      if (cut === end) break;
    }
    pages.push({ top, bottom: end, head });
    top = end;
  }
  return pages;
}
