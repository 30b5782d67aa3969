import { isSameId, type WidgetId } from "../../host/HostApi.ts";
import type { GridWidget } from "../GridWidget.ts";
import type { PendingChange } from "../state/PendingChanges.ts";

type ReloadOptions = Partial<Pick<PendingChange, "buildRequest" | "explain" | "handleFailure">>;

/** Loads the grid again if it may lack changes that the server has made, or if another day has begun. */
export class GridReloader {
  readonly #grid: GridWidget;
  /**
   * The number of the last figure whose answer was visible when the whole grid was last requested. If later
   * answers are visible now, the requested data may lack their figures.
   */
  #lastShownBeforeReload = 0;
  /**
   * These three fields avoid unnecessary requests, because one request can cover several reloads: how many
   * reloads were needed so far, how many of them the last request has covered, and how many the last answer.
   */
  #wantedReloads = 0;
  #requestedReloads = 0;
  #finishedReloads = 0;

  constructor(grid: GridWidget) {
    this.#grid = grid;
  }

  async reload({
    buildRequest = this.#makeRequestBuilder(),
    ...options
  }: ReloadOptions = {}): Promise<void> {
    const { host, rows, pendingChanges, sentFigures } = this.#grid;
    await pendingChanges.add({
      ...options,
      isQuiet: true,
      isReadOnly: true,
      buildRequest: (isRepeated) => {
        this.#lastShownBeforeReload = sentFigures.answers.lastShownNumber;
        return buildRequest(isRepeated);
      },
      applyAnswer: (answer) => {
        this.#finishedReloads = this.#requestedReloads;
        sentFigures.answers.runPageUpdate(() => host.updateWidget(answer));
        rows.markOutdated();
      },
    });
  }

  /**
   * Returns the `buildRequest` function of a request that loads the grid again. If another request already
   * covers this reload, the function returns undefined.
   */
  #makeRequestBuilder(): PendingChange["buildRequest"] {
    this.#wantedReloads += 1;
    const turn = this.#wantedReloads;
    return (isRepeated) => {
      const isAskedLater = isRepeated && this.#wantedReloads > this.#requestedReloads;
      if (this.#finishedReloads >= turn || isAskedLater) return undefined;
      this.#requestedReloads = this.#wantedReloads;
      return this.#grid.rowLoader.buildReloadRequest();
    };
  }

  /** Reloads the grid after a failure. If this fails, too, the user sees no second message. */
  reloadQuietly(buildRequest = () => this.#grid.rowLoader.buildWholeGridRequest()): void {
    void this.reload({
      buildRequest,
      explain: () => undefined,
      handleFailure: this.#grid.pendingChanges.markOutOfSync,
    });
  }

  /**
   * Call when the grid has shown an answer that may be older than some entered figures. Reloads the grid if
   * it may lack them.
   */
  reloadIfFiguresMissing(): void {
    const { lastShownNumber } = this.#grid.sentFigures.answers;
    if (lastShownNumber > this.#lastShownBeforeReload) void this.reload();
  }

  /**
   * Call when some rows have loaded. If the other rows are from an earlier day, reloads the whole grid. If
   * the user is entering figures, does nothing, because the rows could move.
   */
  reloadIfNewDay(): void {
    const { rows, figureEntry } = this.#grid;
    if (rows.isFromEarlierDay && !figureEntry.isActive) void this.reload();
  }

  /**
   * Call when a dialog sends a change of any widget, and call the returned function after the answer. It
   * reloads the grid if the answer is lost, or lacks changes that the user has made in the grid since.
   */
  readonly trackDialogChange = (id: WidgetId) => {
    const { host, sentFigures, rowLoader } = this.#grid;
    const { totalChangeCount } = sentFigures;
    return (isLost: boolean): void => {
      const mustReload = isLost || totalChangeCount !== sentFigures.totalChangeCount;
      if (!mustReload || !isSameId(id, host.widgetId)) return;
      // `buildWholeGridRequest` sends the sort order that the grid knows, but the dialog may have changed it.
      // So first load the current page, whose answer contains the server's order.
      this.reloadQuietly(() => rowLoader.buildPageRequest());
      this.reloadQuietly(() =>
        isLost ? rowLoader.buildWholeGridRequest() : rowLoader.buildReloadRequest(),
      );
    };
  };
}
