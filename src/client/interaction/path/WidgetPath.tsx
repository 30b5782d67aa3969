import { observer } from "mobx-react-lite";
import { useState } from "react";
import { Menu } from "../../../shared/ui/floating/Menu.tsx";
import { Breadcrumbs } from "../../../shared/ui/headers/Breadcrumbs.tsx";
import { ListRow } from "../../../shared/ui/lists/ListRow.tsx";
import type { WidgetContentProps } from "../../widgets/widgetViews.ts";
import { listBreadcrumbItems } from "./breadcrumb.ts";
import { listDrillPathItems } from "./drillPath.ts";
import { type PathCommand, showsWidgetPath } from "./PathItem.ts";

interface OpenMenu {
  readonly pathItemId: string;
  readonly title: string;
  readonly target: Element;
  readonly commands: readonly PathCommand[];
}

/**
 * The path above a widget: its filters, the members that the user has drilled into, and its grouping. A tap
 * on an item of the path opens a menu.
 */
export const WidgetPath = observer(function WidgetPath({ widget, host }: WidgetContentProps) {
  const [menu, setMenu] = useState<OpenMenu>();
  if (!showsWidgetPath(widget)) return null;
  const isBreadcrumb = host.features.hasFeature("newBreadcrumb");
  const pathItems = (isBreadcrumb ? listBreadcrumbItems : listDrillPathItems)(widget, host);
  if (pathItems.length === 0) return null;
  const close = () => setMenu(undefined);
  const runCommand = async (
    { submenu, groupByDialogOptions, searchOptions, createUpdate }: PathCommand,
    target: Element,
  ) => {
    if (submenu && menu) return setMenu({ ...menu, commands: submenu });
    close();
    if (groupByDialogOptions)
      host.events.fireEvent("groupbytap", widget, target, groupByDialogOptions.groupBys);
    if (searchOptions) host.events.fireEvent("membersearch", widget, target, searchOptions.filter);
    const widgetUpdate = await createUpdate?.();
    if (widgetUpdate && !host.closed.aborted) void host.update(widget, widgetUpdate);
  };
  return (
    <>
      <Breadcrumbs
        label={widget.title}
        itemId={isBreadcrumb ? "breadcrumbPath" : "viewerPath"}
        items={pathItems.map((pathItem) => ({
          ...pathItem,
          isTextOnly: host.isReadOnly || pathItem.commands.length === 0,
          isDisabled: host.disabledActions.drilling === true,
          isOpen: pathItem.id === menu?.pathItemId,
        }))}
        onPress={({ id, text }, { currentTarget }) => {
          const commands = pathItems.find((pathItem) => pathItem.id === id)?.commands ?? [];
          const [only, ...others] = commands;
          if (only?.groupByDialogOptions && others.length === 0)
            return void runCommand(only, currentTarget);
          setMenu({ pathItemId: id, title: text, target: currentTarget, commands });
        }}
      />
      {menu && (
        <Menu
          title={menu.title}
          target={menu.target}
          itemId={isBreadcrumb ? "breadcrumbMenu" : "pathOverlay"}
          onClose={close}
        >
          {menu.commands.map((command) => (
            <ListRow
              key={command.id}
              data-item-id={command.id}
              text={command.text}
              onPress={() => void runCommand(command, menu.target)}
            />
          ))}
        </Menu>
      )}
    </>
  );
});
