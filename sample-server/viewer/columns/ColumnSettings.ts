/** What a user has set for the columns of one grid. */
export interface ColumnSettings {
  /** How many decimal places they show, by their data index. */
  readonly precisions?: Readonly<Record<string, number>>;
}
