import { useEffect, useRef, useState } from "react";
import { isObject, toList, toObject } from "../../../src/shared/core/json.ts";
import type { HostDialogProps } from "../HostDialogProps.ts";
import { PlainWindow } from "../PlainWindow.tsx";
import { useAnswer } from "../useAnswer.ts";
import { describeItem, type FilterItem, isFilterItem } from "./FilterItem.ts";

const NOTHING: FilterItem = { keyId: 1, members: [], isExclude: false };

/** Members of one dimension to choose from. Its opener gets them as a filter of their own. */
export function MembersDialog({ window, viewer, configuration }: HostDialogProps) {
  const { filterItem, filterItems, filterUpdateProxy, applyButtonText, disableApply } =
    configuration;
  const given = isObject(filterItem) && isFilterItem(filterItem) ? filterItem : undefined;
  const [item, setItem] = useState(given ?? NOTHING);
  const [isWaiting, setWaiting] = useState(false);
  const [message, setMessage] = useState<string>();
  const isOpen = useRef(false);
  useEffect(() => {
    isOpen.current = true;
    return () => {
      isOpen.current = false;
    };
  }, []);
  const dimensions = useAnswer(viewer.server, "api/keydimensions");
  const choices = toList(dimensions).map(toObject);
  const chosen = choices.findIndex(
    ({ keyId, dimId }) => keyId === item.keyId && (dimId ?? -1) === (item.dimId ?? -1),
  );
  const chooseDimension = (index: number) => {
    const { keyId, dimId } = choices[index] ?? {};
    setItem({ ...NOTHING, keyId: Number(keyId), ...(typeof dimId === "number" && { dimId }) });
  };
  const apply = async () => {
    if (isWaiting) return;
    const { members, isExclude } = item;
    const { displayText, dimensionDescription } = choices[chosen] ?? {};
    const texts = { name: displayText, displayText: describeItem(item), dimensionDescription };
    const report = ([made]: readonly object[]) => {
      const { setFilters } = toObject(filterUpdateProxy);
      if (typeof setFilters === "function") setFilters([{ ...made, ...texts, selected: true }]);
    };
    const { server, dashboard } = viewer;
    let failed: Response | undefined;
    setWaiting(true);
    setMessage(undefined);
    const isApplied = await EmbeddedViews.applyAnonymousFilter({
      appliedFilterItem: item,
      appliedFilterItems: filterItems,
      selectedHostCodes: members.map(({ value }) => ({ hostCode: value })),
      isExclude,
      // Who has closed the window meanwhile wants no filter.
      hooks: {
        onSuccessStart: () => isOpen.current,
        onFailureStart: (response) => {
          failed = response;
        },
      },
      inject: () => ({
        sid: dashboard?.sid ?? "",
        requestUrl: server.addressOf("DataHandler.ashx"),
        instanceId: server.instanceId,
        filterItems: given ? [given] : [],
        setFilterItems: report,
      }),
    });
    if (isApplied) return window.close();
    if (!isOpen.current) return;
    setMessage(await server.explainFailure(failed));
    setWaiting(false);
  };
  return (
    <PlainWindow
      title="Members"
      window={window}
      applyText={typeof applyButtonText === "string" ? applyButtonText : "Apply"}
      // A new filter needs somebody. One that is there may be left without.
      isDisabled={disableApply === true || (!given && item.members.length === 0)}
      staysOpen
      onApply={() => void apply()}
    >
      {!given && (
        <label className="viewer-field">
          Members of
          <select value={chosen} onChange={({ target }) => chooseDimension(Number(target.value))}>
            {choices.map(({ keyId, dimId, displayText }, index) => (
              <option key={`${keyId} ${dimId}`} value={index}>
                {String(displayText)}
              </option>
            ))}
          </select>
        </label>
      )}
      <MemberChoice
        key={`${item.keyId} ${item.dimId}`}
        item={item}
        server={viewer.server}
        // What is under way would not hold a later choice.
        onChange={(changed) => isWaiting || setItem(changed)}
      />
      {isWaiting && <output className="viewer-hint">{RESOURCES?.LOADING}</output>}
      {message && (
        <p className="viewer-window-failure" role="alert">
          {message}
        </p>
      )}
    </PlainWindow>
  );
}

type ChoiceProps = {
  item: FilterItem;
  server: HostDialogProps["viewer"]["server"];
  onChange: (item: FilterItem) => void;
};

function MemberChoice({ item, server, onChange }: ChoiceProps) {
  const [search, setSearch] = useState("");
  const { keyId, dimId = -1, members, isExclude } = item;
  const query = new URLSearchParams({ keyId: `${keyId}`, dimId: `${dimId}`, search });
  const answer = useAnswer(server, `api/members?${query}`);
  const { records, total } = toObject(answer);
  const found = toList(records).map(toObject);
  const toggle = (value: string, name: string) => {
    const others = members.filter((member) => member.value !== value);
    const isNew = others.length === members.length;
    onChange({ ...item, members: isNew ? [...members, { value, name }] : others });
  };
  const missing = Number(total) - found.length;
  return (
    <>
      <label className="viewer-field">
        Search
        <input type="search" value={search} onChange={({ target }) => setSearch(target.value)} />
      </label>
      <ul className="viewer-choices">
        {found.map(({ hostcode, name }) => (
          <li key={String(hostcode)}>
            <label>
              <input
                type="checkbox"
                checked={members.some(({ value }) => value === hostcode)}
                onChange={() => toggle(String(hostcode), String(name))}
              />
              {String(name)}
            </label>
          </li>
        ))}
      </ul>
      {answer === undefined && <output className="viewer-hint">{RESOURCES?.LOADING}</output>}
      {missing > 0 && <p className="viewer-hint">{missing} more. Search to see them.</p>}
      <label className="viewer-check">
        <input
          type="checkbox"
          checked={isExclude}
          onChange={({ target }) => onChange({ ...item, isExclude: target.checked })}
        />
        All but these
      </label>
    </>
  );
}
