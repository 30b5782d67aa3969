import { readdirSync } from "node:fs";
import { resolve } from "node:path";
import { expect, test } from "vitest";
import { DATA_TYPE_NAMES } from "../sample-server/widgets/dataTypes.ts";
import { findChartKind } from "../src/client/chart-widgets/preparation/chartKinds.ts";
import { widgetTypeOf } from "../src/client/widgets/widgetTypes.ts";
import { findWidgetIconAddress } from "../src/embedded/import-dashboard/widgetIcons.ts";

const ICONS = resolve(import.meta.dirname, "../src/client/widgets/icons");
const icons = readdirSync(ICONS);

/**
 * For an unknown type, a product shows a default. Without this test, a missing type could therefore go
 * unnoticed.
 */
test.each(DATA_TYPE_NAMES)(
  "both products have an icon for widgets of the type %s, and the client can draw them",
  (type) => {
    const kind = type.toLowerCase();
    const { icon = kind, isMap = false } = widgetTypeOf({ kind });
    expect({
      hasIcon: icons.includes(`${icon}.svg`),
      hasChart: isMap || findChartKind(kind) !== undefined,
      hasPictureInViewer: findWidgetIconAddress(type) !== undefined,
    }).toEqual({ hasIcon: true, hasChart: true, hasPictureInViewer: true });
  },
);
