import { createContext, isValidElement } from "react";
import { toObject } from "../../shared/core/json.ts";

/** How a window closes: pages tell some states, and not the view in them. */
export const CloseContext = createContext<(() => void) | undefined>(undefined);

/** How the page lets a view close: through its window, or by a function. A state has a view in it. */
export function findClose(properties: object): (() => void) | undefined {
  const { hostContainer, getParentContainer, children, ...others } = toObject(properties);
  const { onCalloutCancel } = toObject(hostContainer);
  if (typeof onCalloutCancel === "function") return () => onCalloutCancel.call(hostContainer);
  if (typeof getParentContainer === "function") return () => getParentContainer()?.close();
  const close = others.closeView ?? others.closeHandler ?? others.onClose;
  if (typeof close === "function") return () => close();
  return isValidElement<object>(children) ? findClose(children.props) : undefined;
}
