import type { Widget } from "../../widgets/Widget.ts";
import type { SelectionKind } from "./disabledDuringSelection.ts";

interface SelectionAction {
  readonly id: string;
  readonly text: string;
  /** Without an icon, the button shows the text. */
  readonly icon?: string;
  readonly isDisabled?: boolean;
  readonly run: () => void;
}

/** Several rows or dates that the user has selected in a dashboard, and the commands for them. */
export interface ToolbarSelection {
  readonly kind: Exclude<SelectionKind, "none">;
  /** The toolbar is visible while this is not 0. */
  readonly count: number;
  /**
   * Set if all selected rows are in one widget. The user can't use other widgets until the selection is
   * cleared.
   */
  readonly widget?: Widget;
  /** The title of the toolbar, such as the name of the widget. */
  readonly title?: string;
  /** The count as a text for the toolbar, such as "Selected (3)". */
  readonly countText: string;
  readonly backButtonId: string;
  readonly actions: readonly SelectionAction[];
  clear(): void;
}
