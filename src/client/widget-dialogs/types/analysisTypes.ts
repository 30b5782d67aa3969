import { isTranslationOf } from "../../../shared/text/serverTexts.ts";
import type { Texts } from "../../../shared/text/texts.ts";
import type { AddWidgetConfig } from "../../connection/session/LoginResponse.ts";

/** A type that a widget can have in explore mode. */
export interface AnalysisType {
  /** The server's name for the type, such as "shareTrend". */
  readonly widgetType: string;
  /** `widgetType` in lower case, as in the client's tables. */
  readonly kind: string;
  readonly displayName: string;
}

/** In explore mode, a widget of these types can be changed to another type, but not back. */
const ONE_WAY = {
  dimensionexception: "EXCEPTION",
  exceptiontimeseries: "IDS_ADM_FEATURE_EXCEPTION_TIME_SERIES",
  geowidget: "IDS_GROUPBOX_GEO_M",
} as const;

export function isOneWay(kind: string): kind is keyof typeof ONE_WAY {
  return Object.hasOwn(ONE_WAY, kind);
}

/** Returns the types to which a widget can be changed, and its current type. */
export function listAnalysisTypes(
  configs: readonly AddWidgetConfig[],
  kind: string,
  texts: Texts,
): readonly AnalysisType[] {
  const own = configs.find(({ widgetType }) => widgetType.toLowerCase() === kind);
  const types = configs
    .filter(({ category }) =>
      own ? category === own.category : isTranslationOf("WIDGET_TYPE_DATA", category),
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
