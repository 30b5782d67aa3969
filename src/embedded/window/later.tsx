import {
  type ComponentType,
  type FunctionComponent,
  isValidElement,
  useCallback,
  useEffect,
  useState,
} from "react";
import { toObject } from "../../shared/core/json.ts";
import { LoadingMask } from "../controls/LoadingMask.tsx";
import { useEmbeddedTexts } from "../text/EmbeddedTextsContext.tsx";
import { DialogFrame, LeaveButton } from "./DialogFrame.tsx";
import { FailureMessage } from "./FailureMessage.tsx";
import "./later.css";

/** A view whose code comes when it is first drawn. It can be named and mounted before that. */
export function later<Props extends object>(
  load: () => Promise<ComponentType<Props>>,
): FunctionComponent<Props> {
  const part: Part<Props> = { load, View: undefined };
  return (props) => <PartView part={part} properties={props} />;
}

interface Part<Props> {
  readonly load: () => Promise<ComponentType<Props>>;
  /** Once it has come. */
  View: ComponentType<Props> | undefined;
}

type PartViewProps<Props> = { part: Part<Props>; properties: Props };

function PartView<Props extends object>({ part, properties }: PartViewProps<Props>) {
  const [View, setView] = useState(() => part.View);
  const [state, setState] = useState<"first" | "failed" | "again">("first");
  const start = useCallback(() => {
    const take = (given: ComponentType<Props>) => {
      part.View = given;
      setView(() => given);
    };
    part.load().then(take, () => setState("failed"));
  }, [part]);
  useEffect(() => {
    if (!part.View) start();
  }, [part, start]);
  if (View) return <View {...properties} />;
  if (state === "first") return <Waiting />;
  const retry = () => {
    setState("again");
    start();
  };
  return <Missing isLoading={state === "again"} onRetry={retry} onClose={findClose(properties)} />;
}

function Waiting() {
  return (
    <div className="embedded-part">
      <LoadingMask isShown />
    </div>
  );
}

type MissingProps = {
  isLoading: boolean;
  onRetry: () => void;
  /** Absent where the view is a part of the page, and no window. */
  onClose: (() => void) | undefined;
};

/** Stands in the place of a view that could not be loaded. */
function Missing({ isLoading, onRetry, onClose }: MissingProps) {
  const texts = useEmbeddedTexts();
  const message = isLoading ? undefined : texts.SERVER_UNABLE_TO_RESPOND;
  if (!onClose) {
    return isLoading ? <Waiting /> : <FailureMessage message={message} onRetry={onRetry} />;
  }
  return (
    <DialogFrame
      className="embedded-part"
      part="embedded-part"
      title={texts.ERROR}
      isLoading={isLoading}
      message={message}
      onRetry={onRetry}
      onClose={onClose}
      footer={<LeaveButton text={texts.IDS_ST_CLOSE_C} />}
    >
      {null}
    </DialogFrame>
  );
}

/** How the page lets a view close: through its window, or by a function. A state has a view in it. */
function findClose(properties: object): (() => void) | undefined {
  const { hostContainer, getParentContainer, children, ...others } = toObject(properties);
  const { onCalloutCancel } = toObject(hostContainer);
  if (typeof onCalloutCancel === "function") return () => onCalloutCancel.call(hostContainer);
  if (typeof getParentContainer === "function") return () => getParentContainer()?.close();
  const close = others.closeView ?? others.closeHandler ?? others.onClose;
  if (typeof close === "function") return () => close();
  return isValidElement<object>(children) ? findClose(children.props) : undefined;
}
