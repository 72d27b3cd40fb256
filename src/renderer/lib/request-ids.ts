/**
 * Call this once each time a dialog opens. The returned function gives each request an id. If the user sends a request
 * again without changes, it gets the same id, so that the back end doesn't carry it out twice.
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
