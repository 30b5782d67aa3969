import { observer } from "mobx-react-lite";
import { useState } from "react";
import { Menu } from "../../../shared/ui/floating/Menu.tsx";
import { Breadcrumbs } from "../../../shared/ui/headers/Breadcrumbs.tsx";
import { ListRow } from "../../../shared/ui/lists/ListRow.tsx";
import type { WidgetContentProps } from "../../widgets/widgetViews.ts";
import { describeBreadcrumb } from "./breadcrumb.ts";
import { describeDrillPath } from "./drillPath.ts";
import { isPathVisible, type PathCommand } from "./PathStep.ts";

interface OpenMenu {
  readonly stepId: string;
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
  if (!isPathVisible(widget)) return null;
  const isBreadcrumb = host.features.hasFeature("newBreadcrumb");
  const steps = (isBreadcrumb ? describeBreadcrumb : describeDrillPath)(widget, host);
  if (steps.length === 0) return null;
  const close = () => setMenu(undefined);
  const runCommand = async (
    { submenu, groupsDialogOptions, searchOptions, createUpdate }: PathCommand,
    target: Element,
  ) => {
    if (submenu && menu) return setMenu({ ...menu, commands: submenu });
    close();
    if (groupsDialogOptions)
      host.events.fireEvent("groupbytap", widget, target, groupsDialogOptions.groupBys);
    if (searchOptions) host.events.fireEvent("membersearch", widget, target, searchOptions.filter);
    const widgetUpdate = await createUpdate?.();
    if (widgetUpdate && !host.closed.aborted) void host.update(widget, widgetUpdate);
  };
  return (
    <>
      <Breadcrumbs
        label={widget.title}
        itemId={isBreadcrumb ? "breadcrumbPath" : "viewerPath"}
        items={steps.map((step) => ({
          ...step,
          isTextOnly: host.isReadOnly || step.commands.length === 0,
          isDisabled: host.disabled.drilling === true,
          isOpen: step.id === menu?.stepId,
        }))}
        onPress={({ id, text }, { currentTarget }) => {
          const commands = steps.find((step) => step.id === id)?.commands ?? [];
          const [only, ...others] = commands;
          if (only?.groupsDialogOptions && others.length === 0)
            return void runCommand(only, currentTarget);
          setMenu({ stepId: id, title: text, target: currentTarget, commands });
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
