/** As on the client's own page: else it would hang on which styles come first. */
const order = document.createElement("style");
order.textContent = "@layer packages, client;";
document.head.prepend(order);
