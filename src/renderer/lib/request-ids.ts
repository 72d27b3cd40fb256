/**
 * Call this once for each sale or dialog. The returned function gives its requests their ids. If the response was lost
 * and the user sends the same request again, it gets the same id, so that the back end doesn't carry it out twice. A
 * changed request gets a new id.
 */
export function requestIds(): (request: object) => string {
  let content = '';
  let id = '';
  return (request) => {
    const current = JSON.stringify(request);
    if (current !== content) {
      content = current;
      id = newId();
    }
    return id;
  };
}

/** A random id. `crypto.randomUUID` can't be used, because browsers only offer it on HTTPS pages and on localhost. */
export const newId = () => crypto.getRandomValues(new Uint32Array(4)).join('-');
