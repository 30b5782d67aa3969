import { isTextOf } from "../../../shared/text/comparedTexts.ts";
import type { Texts } from "../../../shared/text/texts.ts";
import type { AddWidgetConfig } from "../../connection/session/LoginResponse.ts";

/** A type that a widget can have in explore mode. */
export interface AnalysisType {
  /** As the server writes it. */
  readonly widgetType: string;
  /** The same as tables name it. */
  readonly kind: string;
  readonly displayName: string;
}

/** Types that explore mode can leave, but not make. */
const ONE_WAY = {
  dimensionexception: "EXCEPTION",
  exceptiontimeseries: "IDS_ADM_FEATURE_EXCEPTION_TIME_SERIES",
  geowidget: "IDS_GROUPBOX_GEO_M",
} as const;

export function isOneWay(kind: string): kind is keyof typeof ONE_WAY {
  return Object.hasOwn(ONE_WAY, kind);
}

/** What a widget can be turned into, and what it is now. */
export function getAnalysisSectionWidgetTypes(
  configs: readonly AddWidgetConfig[],
  kind: string,
  texts: Texts,
): readonly AnalysisType[] {
  const own = configs.find(({ widgetType }) => widgetType.toLowerCase() === kind);
  const types = configs
    .filter(({ category }) =>
      own ? category === own.category : isTextOf("WIDGET_TYPE_DATA", category),
    )
    .filter(({ subcategory }) => (subcategory || "") === (own?.subcategory || ""))
    .filter(({ analysisToolkit }) => analysisToolkit)
    .map(describeType);
  if (types.some((type) => type.kind === kind)) return types;
  const oneWayName = isOneWay(kind) ? texts[ONE_WAY[kind]] : undefined;
  const displayName = oneWayName ?? own?.displayName ?? kind;
  return [...types, { widgetType: own?.widgetType ?? kind, kind, displayName }];
}

function describeType({ widgetType, displayName = widgetType }: AddWidgetConfig): AnalysisType {
  return { widgetType, kind: widgetType.toLowerCase(), displayName };
}
