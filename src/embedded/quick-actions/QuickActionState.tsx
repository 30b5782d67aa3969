import { createContext, type ReactNode, useContext, useState } from "react";
import { CloseContext } from "../window/findCloseHandler.ts";
import type { DispatchedAction, ProfileMap, QuickActionPage } from "./QuickAction.ts";
import "./quick-action-place.css";

/** What the page provides for the picker. All of it is optional. */
interface PickerSettings {
  /** Read each time it is needed, so the page may change this object at any time. */
  readonly app?: Partial<QuickActionPage> | undefined;
  /** Hides the picker, which stays mounted. */
  readonly dialogClosed?: boolean | undefined;
  /**
   * Called when the picker has closed itself. Before it can open again, the page must render it with
   * `dialogClosed`.
   */
  readonly onClose?: (() => void) | undefined;
  /** Each new object starts its action once, with the values that it contains. */
  readonly dispatchedAction?: DispatchedAction | undefined;
}

interface QuickActionContextValue extends PickerSettings {
  /**
   * Used if the page provides no map. It is stored here, because the picker may be unmounted between two
   * actions.
   */
  readonly profileMap: ProfileMap;
}

const QuickActionContext = createContext<QuickActionContextValue>({ profileMap: {} });

export function useQuickActionState(): QuickActionContextValue {
  return useContext(QuickActionContext);
}

type Props = PickerSettings & { children?: ReactNode };

/**
 * Surrounds the picker, for pages that want to control it. Without this, the picker is open while it is
 * mounted.
 */
export function QuickActionState({ children, ...value }: Props) {
  const [profileMap] = useState<ProfileMap>(() => ({}));
  const isClosed = value.dialogClosed === true;
  return (
    <QuickActionContext value={{ ...value, profileMap }}>
      {/* While the picker is loading, it can't hide itself. */}
      <div className="quick-action-place" hidden={isClosed}>
        {/* If this is undefined, an error while loading is not shown as a dialog, which would take the
            focus. */}
        <CloseContext value={isClosed ? undefined : value.onClose}>{children}</CloseContext>
      </div>
    </QuickActionContext>
  );
}
