import { useState } from "react";
import { toList, toObject } from "../../../src/shared/core/json.ts";
import type { ServerConnection } from "../../ServerConnection.ts";
import { AnswerNotice } from "../AnswerNotice.tsx";
import { useAnswer } from "../useAnswer.ts";
import type { FilterItem } from "./FilterItem.ts";

type Props = {
  item: FilterItem;
  server: ServerConnection;
  onChange: (item: FilterItem) => void;
};

/** The members of one dimension, each with a check box. */
export function MemberChoice({ item, server, onChange }: Props) {
  const [search, setSearch] = useState("");
  const { keyId, dimId = -1, members, isExclude } = item;
  const query = new URLSearchParams({ keyId: `${keyId}`, dimId: `${dimId}`, search });
  const answer = useAnswer(server, `api/members?${query}`);
  const { records, total } = toObject(answer.value);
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
      <AnswerNotice answers={[answer]} />
      <button
        type="button"
        className="viewer-text-button viewer-clear"
        disabled={members.length === 0}
        onClick={() => onChange({ ...item, members: [], isExclude: false })}
      >
        Clear selection ({members.length})
      </button>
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
