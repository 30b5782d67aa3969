import { observer } from "mobx-react-lite";
import { type ComponentType, type FunctionComponent, useContext, useEffect, useState } from "react";
import { toObject } from "../../shared/core/json.ts";
import { observeFields } from "../../shared/core/observeFields.ts";
import { withTimeout } from "../../shared/core/withTimeout.ts";
import { LoadingMask } from "../controls/LoadingMask.tsx";
import { useEmbeddedTexts } from "../text/EmbeddedTextsContext.tsx";
import { PageTexts } from "../text/PageTexts.tsx";
import { CancelButton, DialogFrame } from "./DialogFrame.tsx";
import { FailureMessage } from "./FailureMessage.tsx";
import { CloseContext, findCloseHandler } from "./findCloseHandler.ts";
import { useViewKey, WindowStateContext } from "./useViewKey.ts";
import "./lazy-view.css";

type PropsOf<View> = View extends ComponentType<infer Props extends object> ? Props : never;

/**
 * Creates a view whose code is loaded when it is first drawn. `name` is its export in the module.
 * `getInitialValues` returns the properties that the user then edits: if the page passes others, the view
 * starts again.
 */
export function lazyView<Module, Name extends keyof Module>(
  load: () => Promise<Module>,
  name: Name,
  getInitialValues: (properties: PropsOf<Module[Name]>) => readonly unknown[] = () => [],
): FunctionComponent<PropsOf<Module[Name]>> {
  type Props = PropsOf<Module[Name]>;
  const loader = new ViewLoader(async () => (await load())[name] as ComponentType<Props>);
  return (props) => (
    <PageTexts>
      <LazyViewContent loader={loader} properties={props} initialValues={getInitialValues(props)} />
    </PageTexts>
  );
}

/** Loads the code of a view, once for all components that show it. */
class ViewLoader<Props> {
  readonly #fetch: () => Promise<ComponentType<Props>>;
  /** The component of the view. Undefined until it has loaded. */
  View: ComponentType<Props> | undefined;
  isLoading = false;
  failures = 0;

  constructor(fetch: () => Promise<ComponentType<Props>>) {
    this.#fetch = fetch;
    observeFields(this);
  }

  async load(): Promise<void> {
    if (this.View || this.isLoading) return;
    this.isLoading = true;
    // After the timeout below, loading continues, so that a late view still appears.
    const fetched = this.#fetch().then((View) => {
      this.View = View;
    });
    try {
      await withTimeout(fetched);
    } catch {
      this.failures += 1;
    }
    this.isLoading = false;
  }
}

type LazyViewContentProps<Props> = {
  loader: ViewLoader<Props>;
  properties: Props;
  initialValues: readonly unknown[];
};

const LazyViewContent = observer(function LazyViewContent<Props extends object>(
  props: LazyViewContentProps<Props>,
) {
  const { loader, properties, initialValues } = props;
  const { View, load } = loader;
  const outerClose = useContext(CloseContext);
  const outerWindow = useContext(WindowStateContext);
  const [ownWindow] = useState(() => ({}));
  const work = outerWindow ?? ownWindow;
  const viewKey = useViewKey(properties, initialValues, work);
  const onClose = findCloseHandler(properties) ?? outerClose;
  useEffect(() => void load(), [load]);
  if (View) {
    // Only the views inside a state (`views.ts`) may close its window. Views inside other views are just
    // parts of the window.
    return (
      <CloseContext value={toObject(properties).children ? onClose : undefined}>
        <WindowStateContext value={work}>
          <View key={viewKey} {...properties} />
        </WindowStateContext>
      </CloseContext>
    );
  }
  return <ViewPlaceholder loader={loader} onClose={onClose} />;
});

function LoadingPlaceholder() {
  return (
    <div className="embedded-part">
      <LoadingMask isShown />
    </div>
  );
}

type PlaceholderProps = {
  loader: Pick<ViewLoader<never>, "failures" | "isLoading" | "load">;
  /** Undefined if the view is a part of the page, not a window. */
  onClose: (() => void) | undefined;
};

/** Shown while the code of a view is loading, or if that has failed. */
const ViewPlaceholder = observer(function ViewPlaceholder({ loader, onClose }: PlaceholderProps) {
  const { failures, isLoading, load } = loader;
  const texts = useEmbeddedTexts();
  // After a second failure, only a reload helps: the server may have newer files by now, and some browsers
  // don't repeat a failed import.
  const reason = failures > 1 ? texts.RELOAD_NEEDED : texts.SERVER_UNABLE_TO_RESPOND;
  const isWaiting = isLoading || failures === 0;
  const message = isWaiting ? undefined : reason;
  if (!onClose) {
    return isWaiting ? <LoadingPlaceholder /> : <FailureMessage message={message} onRetry={load} />;
  }
  return (
    <DialogFrame
      className="embedded-part"
      classPrefix="embedded-part"
      title={failures > 0 ? texts.ERROR : texts.LOADING}
      hasHeader={failures > 0}
      isLoading={isWaiting}
      message={message}
      onRetry={load}
      onClose={onClose}
      footer={<CancelButton text={texts.IDS_ST_CLOSE_C} />}
    >
      {null}
    </DialogFrame>
  );
});
