import { createContext, type ReactNode, useContext, useState } from "react";
import { CloseContext } from "../window/closing.ts";
import type { DispatchedAction, ProfileMap, QuickActionPage } from "./QuickAction.ts";
import "./quick-action-place.css";

/** What the page tells the picker, as far as it does. */
interface Told {
  /** Read whenever it is needed, so it can be an object that follows the page. */
  readonly app?: Partial<QuickActionPage> | undefined;
  /** The picker stays where it is, out of sight. */
  readonly dialogClosed?: boolean | undefined;
  /** The picker has closed itself. It opens again after the page has drawn it closed. */
  readonly onClose?: (() => void) | undefined;
  /** Each new one is run once, with the values that it names. */
  readonly dispatchedAction?: DispatchedAction | undefined;
}

interface QuickActionContextValue extends Told {
  /** For pages that have none of their own. The picker may come and go meanwhile. */
  readonly profileMap: ProfileMap;
}

const QuickActionContext = createContext<QuickActionContextValue>({ profileMap: {} });

export function useQuickActionState(): QuickActionContextValue {
  return useContext(QuickActionContext);
}

type Props = Told & { children?: ReactNode };

/** Around the picker, for pages that want more of it than to be open while it is mounted. */
export function QuickActionState({ children, ...value }: Props) {
  const [profileMap] = useState<ProfileMap>(() => ({}));
  const isClosed = value.dialogClosed === true;
  return (
    <QuickActionContext value={{ ...value, profileMap }}>
      {/* Before the picker has come, it has no way to hide itself. */}
      <div className="quick-action-place" hidden={isClosed}>
        {/* What says that it hasn't come takes the keyboard when it can be seen. */}
        <CloseContext value={isClosed ? undefined : value.onClose}>{children}</CloseContext>
      </div>
    </QuickActionContext>
  );
}
