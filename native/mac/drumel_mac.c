// What the runtime can't ask macOS itself: who is at the other end of a local socket. `build.sh` makes the module.
#include <errno.h>
#include <node_api.h>
#include <stdint.h>
#include <sys/socket.h>
#include <sys/types.h>
#include <sys/un.h>
#include <unistd.h>

static void set_number(napi_env env, napi_value object, const char *name, int64_t number) {
  napi_value value;
  if (napi_create_int64(env, number, &value) == napi_ok) napi_set_named_property(env, object, name, value);
}

// Answers { uid, pid }, without the second when the system gives none, or { error }.
static napi_value peer_credentials(napi_env env, napi_callback_info info) {
  size_t count = 1;
  napi_value argument;
  int32_t descriptor = -1;
  napi_value answer;
  if (napi_get_cb_info(env, info, &count, &argument, NULL, NULL) != napi_ok || count < 1 ||
      napi_get_value_int32(env, argument, &descriptor) != napi_ok) {
    napi_throw_type_error(env, NULL, "peerCredentials takes a descriptor.");
    return NULL;
  }
  if (napi_create_object(env, &answer) != napi_ok) return NULL;

  uid_t uid;
  gid_t gid;
  if (getpeereid(descriptor, &uid, &gid) != 0) {
    set_number(env, answer, "error", errno);
    return answer;
  }
  set_number(env, answer, "uid", uid);
  pid_t pid;
  socklen_t length = sizeof pid;
  if (getsockopt(descriptor, SOL_LOCAL, LOCAL_PEERPID, &pid, &length) == 0) set_number(env, answer, "pid", pid);
  return answer;
}

NAPI_MODULE_INIT() {
  napi_value function;
  if (napi_create_function(env, "peerCredentials", NAPI_AUTO_LENGTH, peer_credentials, NULL, &function) == napi_ok) {
    napi_set_named_property(env, exports, "peerCredentials", function);
  }
  return exports;
}
