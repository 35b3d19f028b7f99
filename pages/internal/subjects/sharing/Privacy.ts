/** A private board cannot be shared where it lies: the first invitation or public link moves it to a workspace, and nothing before that. */
export class Privacy {
  isOver = false;

  private moving?: Promise<void> | undefined;

  constructor(
    /** The title of that workspace. */
    readonly movesTo: string,
    private readonly move: () => Promise<void>,
  ) {}

  /** Rejects with the reason, and the board is private still. */
  end(): Promise<void> {
    this.moving ??= this.move().then(
      () => {
        this.isOver = true;
      },
      (error) => {
        this.moving = undefined;
        throw error;
      },
    );
    return this.moving;
  }
}
