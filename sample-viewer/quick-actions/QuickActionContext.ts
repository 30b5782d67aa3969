import type { QuickActionPage } from "../../src/embedded/quick-actions/QuickAction.ts";
import { toList } from "../../src/shared/core/json.ts";
import type { Viewer } from "../Viewer.ts";

/** The current state of the page, which the picker for quick actions reads. */
export class QuickActionContext implements QuickActionPage {
  readonly #viewer: Viewer;
  readonly profileMap = {};

  constructor(viewer: Viewer) {
    this.#viewer = viewer;
  }

  get dashboardSessionId() {
    return this.#viewer.dashboard?.sid ?? "";
  }

  get clientMode() {
    return this.#viewer.isEditing ? "edit" : "view";
  }

  get widgetId() {
    return this.#viewer.selectedWidget?.id ?? -1;
  }

  get selectedWidget() {
    const { selectedWidget } = this.#viewer;
    return selectedWidget && { widgetType: String(selectedWidget.record.get("widgetType")) };
  }

  get availableWidgets() {
    return this.#viewer.dashboard?.widgets.map(({ id, title }) => ({ id, title })) ?? [];
  }

  get widgetConfigs() {
    return toList<QuickActionPage["widgetConfigs"][number]>(
      this.#viewer.session.get("widgetTypes"),
    );
  }
}
