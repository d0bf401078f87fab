#include "backend/front/caller.h"

#include <linux/inet_diag.h>
#include <linux/netlink.h>
#include <linux/sock_diag.h>
#include <netinet/in.h>
#include <poll.h>
#include <sys/socket.h>
#include <unistd.h>

#include "base/data/hold.h"

namespace backend {

std::optional<uid_t> userBehind(int socket) {
  sockaddr_in here{}, there{};
  socklen_t hereSize = sizeof here, thereSize = sizeof there;
  if (::getsockname(socket, reinterpret_cast<sockaddr*>(&here), &hereSize) != 0 ||
      ::getpeername(socket, reinterpret_cast<sockaddr*>(&there), &thereSize) != 0)
    return kHasClosed;

  // Asks the kernel for this one connection: reading /proc/net/tcp takes longer the more connections there are.
  struct {
    nlmsghdr head;
    inet_diag_req_v2 about;
  } question{};
  question.head = {.nlmsg_len = sizeof question, .nlmsg_type = SOCK_DIAG_BY_FAMILY, .nlmsg_flags = NLM_F_REQUEST};
  question.about.sdiag_family = AF_INET;
  question.about.sdiag_protocol = IPPROTO_TCP;
  question.about.idiag_states = ~0u;
  question.about.id = {.idiag_sport = there.sin_port,  // as the other end sees it
                       .idiag_dport = here.sin_port,
                       .idiag_src = {there.sin_addr.s_addr},
                       .idiag_dst = {here.sin_addr.s_addr},
                       .idiag_cookie = {INET_DIAG_NOCOOKIE, INET_DIAG_NOCOOKIE}};
  struct {
    nlmsghdr head;
    inet_diag_msg about;
  } answer{};
  const int kernel = ::socket(AF_NETLINK, SOCK_DGRAM | SOCK_CLOEXEC, NETLINK_SOCK_DIAG);
  if (kernel < 0) return std::nullopt;
  const base::Hold closing([kernel] { ::close(kernel); });
  const bool isAnswered = ::send(kernel, &question, sizeof question, 0) == sizeof question &&
                          ::recv(kernel, &answer, sizeof answer, MSG_DONTWAIT) == sizeof answer &&
                          answer.head.nlmsg_type == SOCK_DIAG_BY_FAMILY;
  // A closed connection has no inode, and seems to belong to root; after a while the kernel forgets it.
  if (isAnswered) return answer.about.idiag_inode != 0 ? answer.about.idiag_uid : kHasClosed;
  pollfd end{.fd = socket, .events = POLLRDHUP};
  return ::poll(&end, 1, 0) > 0 ? std::optional(kHasClosed) : std::nullopt;
}

}  // namespace backend
