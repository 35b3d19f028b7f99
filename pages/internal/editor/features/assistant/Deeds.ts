/** Takes something back. False where that has happened already. */
export type TakeBack = () => boolean | Promise<boolean>;

/** What each answer has done in this window, until it is taken back. */
export class Deeds {
  /** Those of one answer each, the last at the end. */
  private readonly answers: TakeBack[][] = [[]];

  /** What is noted from now on belongs to another answer. */
  begin(): void {
    if (this.answers.at(-1)?.length) this.answers.push([]);
  }

  note(takeBack: TakeBack): void {
    this.answers.at(-1)?.push(takeBack);
  }

  /** Takes back all that the last answer has done which still stands. False where there is none. */
  async takeBackLast(): Promise<boolean> {
    for (const deeds of this.answers.toReversed()) {
      let isBack = false;
      for (const takeBack of deeds.splice(0).toReversed()) isBack = (await takeBack()) || isBack;
      if (isBack) return true;
    }
    return false;
  }
}
