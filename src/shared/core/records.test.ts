import { autorun } from "mobx";
import { expect, test } from "vitest";
import { RecordStore } from "./RecordStore.ts";
import { defineRecord, field, flag, json, text, unsaved } from "./records.ts";

class Person extends defineRecord({
  name: text("nobody"),
  isTall: flag(),
  key: unsaved(text()),
  size: field((data) => (data === 1 ? 1 : 0)),
  tags: json<readonly string[]>(),
}) {
  get greeting(): string {
    return `Hello ${this.name}`;
  }
}

function textStorage() {
  const kept = new Map<string, string>();
  return {
    kept,
    getItem: (key: string) => kept.get(key) ?? null,
    setItem: (key: string, value: string) => void kept.set(key, value),
  };
}

test("merging data converts the values of known fields, and leaves missing fields unchanged", () => {
  const person = new Person({ name: true, isTall: true, size: "1", extra: "ignored" });
  expect(person.getSavedFields()).toEqual({
    name: "nobody",
    isTall: true,
    size: 0,
    tags: undefined,
  });
  person.merge({ name: 42 });
  expect(person.name).toBe("42");
  person.merge({ name: "Ada", size: 1, tags: null });
  expect(person).toMatchObject({ name: "Ada", isTall: true, size: 1, tags: undefined });
});

test("observers notice a changed field and the values calculated from it", () => {
  const person = new Person({ name: "Ada" });
  const greetings: string[] = [];
  const stop = autorun(() => greetings.push(person.greeting));
  person.name = "Grace";
  person.set("isTall", true);
  stop();
  expect(greetings).toEqual(["Hello Ada", "Hello Grace"]);
});

test("a store writes only the saved fields, and skips a damaged record when it reads the others", () => {
  const storage = textStorage();
  const shelf = new RecordStore(storage, "people");
  const person = new Person({ name: "Ada", key: "secret" }, "1");
  shelf.write(person);
  shelf.write(new Person({ name: "Grace" }, "2"));
  shelf.write(person);
  expect(storage.kept.get("people")).toBe("1,2");
  expect(storage.kept.get("people-1")).toBe('{"name":"Ada","isTall":false,"size":0}');

  storage.kept.set("people-1", "{");
  expect(shelf.readAll()).toEqual([
    { recordId: "2", saved: expect.objectContaining({ name: "Grace" }) },
  ]);
});
