import { expect, test } from "vitest";
import { DATA_SET } from "../../../../sample-server/dataSets.ts";
import { openClient, startClient } from "../../../../tests/startClient.ts";
import { waitForAnswers } from "../../dashboard/dashboardFixture.ts";
import { PasswordExpirationDialog } from "./PasswordExpirationDialog.ts";

test.each([
  [["", "new", "new"], "Old Password field cannot be empty"],
  [["old", "", ""], "New Password field cannot be empty"],
  [["old", "new", ""], "Retype Password field cannot be empty"],
  [["old", "new", "other"], "The new password fields do not match"],
  [["", "", "new"], "The new password fields do not match"],
])("refuses the passwords %j: %s", async ([old = "", fresh = "", repeated = ""], reason) => {
  const { app, server } = await startClient();
  const { settings } = app.home;
  Object.assign(settings.passwordChange, {
    oldPassword: old,
    newPassword: fresh,
    newPasswordRepeated: repeated,
  });
  await settings.savePassword();
  expect(app.messages.box?.message).toBe(reason);
  expect(server.requestsFor("user/changePassword")).toHaveLength(0);
});

test("a new password is sent to the server, and used for the next sign-in", async () => {
  const { app, client, server } = await startClient();
  const { settings } = app.home;
  const newPassword = "100 % new";
  Object.assign(settings.passwordChange, {
    oldPassword: "demo",
    newPassword,
    newPasswordRepeated: newPassword,
  });
  await settings.savePassword();
  expect(app.messages.box?.message).toBe("Settings successfully updated.");
  expect(app.pages.tab).toBe("homeTab");
  expect(settings.passwordChange.isEmpty).toBe(true);

  server.expireSessions();
  await client.entrance.guard.checkSession();
  expect(client.entrance.session.isLoggedIn).toBe(true);
  expect(server.requestsFor("authentication/login").at(-1)?.fields.password).toBe(newPassword);
});

test("if the server refuses a new password, the old one is used for the next sign-in", async () => {
  const { app, client, server } = await startClient();
  const { settings } = app.home;
  app.routes.go("settings");
  const typed = { oldPassword: "wrong", newPassword: "new", newPasswordRepeated: "new" };
  Object.assign(settings.passwordChange, typed);
  await settings.savePassword();
  expect(app.messages.box?.message).toBe("The old password is wrong.");
  expect(settings.passwordChange).toMatchObject(typed);

  server.expireSessions();
  await client.entrance.guard.checkSession();
  expect(client.entrance.session.isLoggedIn).toBe(true);
});

test("a message on the next page says that the new password was saved", async () => {
  const { app, server } = await startClient();
  const { settings } = app.home;
  app.routes.go("settings");
  Object.assign(settings.passwordChange, {
    oldPassword: "demo",
    newPassword: "new",
    newPasswordRepeated: "new",
  });
  server.delay("user/changePassword", 50, 1);
  const saving = settings.savePassword();
  await waitForAnswers();
  app.mask.cancel?.();
  // On a slow connection, the next page takes time as well.
  server.delay("dashboard/list", 200, 1);
  app.routes.go("dashboards");
  await saving;
  expect(app.messages.box?.message).toBe("Settings successfully updated.");
  await expect.poll(() => app.pages.shown).toBe("dashboardList");
});

test.each([DATA_SET.standard, DATA_SET.expiredPassword])(
  "after a lost answer, sending the same new password again succeeds (data set %i)",
  async (dataSet) => {
    const { app, client, server } = await startClient({ dataSet });
    const { passwordExpiration, passwordChange, savePassword } = app.home.settings;
    const typed = { oldPassword: "demo", newPassword: "new", newPasswordRepeated: "new" };
    Object.assign(passwordExpiration?.passwordChange ?? passwordChange, typed);
    server.fail("user/changePassword", { status: 504, body: "<html>", isDone: true });
    const change = passwordExpiration?.save ?? savePassword;
    await change();
    expect(app.messages.box?.message).toBe(app.texts.SERVER_UNABLE_TO_RESPOND);
    app.messages.closeBox();
    await change();
    expect(app.messages.box?.message).toBe(
      passwordExpiration ? undefined : app.texts.SETTINGS_UPDATED,
    );
    expect(app.home.settings.passwordExpiration).toBeUndefined();
    server.expireSessions();
    await client.entrance.guard.checkSession();
    expect(client.entrance.session.isLoggedIn).toBe(true);
  },
);

test("a new currency is sent to the server, and reverted if the server refuses it", async () => {
  const { app, server } = await startClient();
  const { settings } = app.home;
  expect(settings.currencyId).toBe("eur");
  await settings.setCurrency("usd");
  expect(server.requestsFor("user/updateCurrencySetting")[0]?.fields).toMatchObject({
    selectedCurrencyTableId: "usd",
  });
  server.fail("user/updateCurrencySetting", { body: { errorMessage: "Not now." } });
  await settings.setCurrency("gbp");
  expect(settings.currencyId).toBe("usd");
  expect(app.messages.box?.message).toBe("Not now.");
});

test("a new currency applies to all amounts of the dashboard that was open before", async () => {
  const { app, device } = await startClient();
  const readFirst = () => {
    const [widget] = app.dashboards.current?.widgets ?? [];
    const { series, yAxis } = JSON.parse(JSON.stringify(widget?.chart ?? {}));
    const { description, y } = series[0].data[0];
    return { description, axis: yAxis[0].title.text, amount: y };
  };
  const reference = JSON.stringify({ path: "/Published/Sales+Overview" });
  app.routes.go(`dashboards/${encodeURIComponent(reference)}`);
  await waitForAnswers();
  const { amount, ...before } = readFirst();
  expect(before).toEqual({ description: expect.stringContaining("€"), axis: "€" });
  app.routes.go("settings");
  await app.home.settings.setCurrency("usd");
  device.page.back();
  await waitForAnswers();
  const after = readFirst();
  expect(after).toMatchObject({ description: expect.stringContaining("$"), axis: "$" });
  expect(after.amount / amount).toBeCloseTo(1.1);
});

test("the settings for dashboards are stored at once", async () => {
  const { app, device } = await startClient();
  await app.home.settings.setColumnLock("off");
  await app.home.settings.setSingleWidgetMode(true);
  app.home.settings.clearPasswordFields();
  const { client } = await openClient({ device });
  expect(client.entrance.user).toMatchObject({ lockColumn: "off", layoutMode: 1 });
});

test("the user must change an expired password before anything else", async () => {
  const { app } = await startClient({ dataSet: DATA_SET.expiredPassword });
  const { settings } = app.home;
  const { passwordExpiration } = settings;
  passwordExpiration?.cancel();
  expect(settings.passwordExpiration).toBe(passwordExpiration);
  expect(app.home.help.topic).toBeUndefined();
  await passwordExpiration?.save();
  expect(app.messages.box?.message).toBe("New Password field cannot be empty");

  Object.assign(passwordExpiration?.passwordChange ?? {}, {
    oldPassword: "demo",
    newPassword: "new",
    newPasswordRepeated: "new",
  });
  await passwordExpiration?.save();
  expect(settings.passwordExpiration).toBeUndefined();
  expect(app.home.help.topic).toBe(1);
});

test("a tap beside the password dialog asks before a typed password is lost", async () => {
  const { app } = await startClient();
  const { messages } = app;
  const { settings } = app.home;
  settings.passwordExpiration = new PasswordExpirationDialog(
    app,
    "Your password will expire in 3 days.",
  );
  const { dismiss, passwordChange } = settings.passwordExpiration;
  passwordChange.oldPassword = "demo";
  const answers = [
    { answer: undefined, isOpen: true },
    { answer: "discard", isOpen: false },
  ];
  for (const { answer, isOpen } of answers) {
    const dismissed = dismiss();
    messages.closeBox(answer);
    await dismissed;
    expect(settings.passwordExpiration !== undefined).toBe(isOpen);
  }
});

test("a typed new password stays when the session is renewed", async () => {
  const { app, client, server } = await startClient({ dataSet: DATA_SET.expiredPassword });
  const { settings } = app.home;
  const before = settings.passwordExpiration;
  if (before) before.passwordChange.newPassword = "ne";
  // Wait for the check that follows each sign-in. Otherwise, the next call would share its result.
  await client.entrance.guard.checkSession();
  server.expireSessions();
  await client.entrance.guard.checkSession();
  expect(settings.passwordExpiration).not.toBe(before);
  expect(settings.passwordExpiration?.passwordChange.newPassword).toBe("ne");
});

test("a new currency is saved although the session has expired", async () => {
  const { app, server } = await startClient();
  server.expireSessions();
  await app.home.settings.setCurrency("usd");
  expect([app.home.settings.currencyId, app.messages.box]).toEqual(["usd", undefined]);
});

test.each(["OK", '<?xml version="1.0"?><ok/>'])(
  "accepts the answer %s as a success",
  async (body) => {
    const { app, server } = await startClient();
    const { passwordChange } = app.home.settings;
    server.fail("user", { status: 200, body, times: 2 });
    await app.home.settings.setCurrency("usd");
    expect(app.home.settings.currencyId).toBe("usd");
    Object.assign(passwordChange, { oldPassword: "demo", newPassword: "new" });
    expect(await passwordChange.submit()).toBe(true);
  },
);
