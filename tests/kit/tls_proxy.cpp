/*
 * Accepts TLS connections on a free loopback port and relays their decrypted bytes to a plain port
 * on this machine. The constructor makes an authority and a certificate signed by it, puts the
 * certificate and its key into the shared State, and starts accepting on the loop. Each accepted
 * socket becomes a Relay, which shakes hands, connects to the plain port and copies both ways.
 * Pending callbacks own their State or Relay, so an open connection can outlast the TlsProxy.
 */
#include "tests/kit/tls_proxy.h"

#include <openssl/evp.h>
#include <openssl/pem.h>
#include <openssl/x509v3.h>

#include <array>
#include <boost/asio/ip/tcp.hpp>
#include <boost/asio/ssl.hpp>
#include <boost/asio/write.hpp>

#include "base/io/http.h"

namespace kit {

namespace asio = boost::asio;
using asio::ip::tcp;
using Code = boost::system::error_code;

namespace {

template <auto Free>
struct Freed {
  template <class T>
  void operator()(T* pointer) const {
    Free(pointer);
  }
};
using Key = std::unique_ptr<EVP_PKEY, Freed<EVP_PKEY_free>>;
using X509Ptr = std::unique_ptr<X509, Freed<X509_free>>;

void addExtension(X509* x509, X509* issuer, int kind, const std::string& value) {
  X509V3_CTX context;
  X509V3_set_ctx_nodb(&context);
  X509V3_set_ctx(&context, issuer, x509, nullptr, nullptr, 0);
  X509_EXTENSION* extension = X509V3_EXT_conf_nid(nullptr, &context, kind, value.c_str());
  // This appends a copy, so our own extension must still be freed.
  X509_add_ext(x509, extension, -1);
  X509_EXTENSION_free(extension);
}

// Valid for an hour; an expired one ended a minute ago.
X509Ptr makeCertificate(EVP_PKEY* key, const std::string& name, X509* issuer, EVP_PKEY* issuerKey,
                        bool expired = false) {
  // All authorities here share one name, so the number counts across the whole process: no two
  // certificates get the same pair of issuer and serial.
  static int serial = 1;
  X509Ptr x509(X509_new());
  X509_set_version(x509.get(), 2);
  ASN1_INTEGER_set(X509_get_serialNumber(x509.get()), ++serial);
  // Starts an hour back, so that an expired one still begins before it ends: from -3600 to -60
  // seconds.
  X509_gmtime_adj(X509_getm_notBefore(x509.get()), -3600);
  X509_gmtime_adj(X509_getm_notAfter(x509.get()), expired ? -60 : 3600);
  X509_set_pubkey(x509.get(), key);
  X509_NAME* subject = X509_get_subject_name(x509.get());
  X509_NAME_add_entry_by_txt(subject, "CN", MBSTRING_UTF8, reinterpret_cast<const unsigned char*>(name.c_str()), -1, -1,
                             0);
  X509_set_issuer_name(x509.get(), issuer ? X509_get_subject_name(issuer) : subject);
  if (issuer) {
    addExtension(x509.get(), issuer, NID_subject_alt_name, "DNS:" + name);
  } else {
    addExtension(x509.get(), x509.get(), NID_basic_constraints, "critical,CA:TRUE");
    addExtension(x509.get(), x509.get(), NID_key_usage, "critical,keyCertSign");
  }
  // Comes last, as the signature covers all fields set above.
  X509_sign(x509.get(), issuerKey, EVP_sha256());
  return x509;
}

}  // namespace

struct TlsProxy::State : std::enable_shared_from_this<State> {
  State(backend::Loop& loop, int plainPort) : loop(loop), plainPort(plainPort), acceptor(loop.sockets()) {}
  backend::Loop& loop;
  int plainPort;
  asio::ssl::context tls{asio::ssl::context::tls_server};
  tcp::acceptor acceptor;

  // Both directions of one connection; it ends when either side closes.
  struct Relay : std::enable_shared_from_this<Relay> {
    Relay(tcp::socket socket, State& state)
        : outside(std::move(socket), state.tls), inside(state.loop.sockets()), server(state.shared_from_this()) {}
    asio::ssl::stream<tcp::socket> outside;
    tcp::socket inside;
    std::shared_ptr<State> server;
    std::array<char, 16384> in, out;

    void begin() {
      outside.async_handshake(asio::ssl::stream_base::server, [self = shared_from_this()](Code code) {
        // Dropping the last reference here destroys the relay and closes its sockets.
        if (code) return;
        Code failed;
        // Blocks the loop until connected. The system completes this for a listening port, so a
        // plain server on the same loop need not run meanwhile.
        self->inside.connect({asio::ip::address_v4::loopback(), static_cast<unsigned short>(self->server->plainPort)},
                             failed);
        if (failed) return;
        self->pass(self->outside, self->inside, self->in);
        self->pass(self->inside, self->outside, self->out);
      });
    }
    // Reads again only after the write is done, so one buffer for each direction is enough. The
    // references point into this relay, which `self` keeps alive.
    template <class From, class To>
    void pass(From& from, To& to, std::array<char, 16384>& room) {
      from.async_read_some(asio::buffer(room), [&, self = shared_from_this()](Code code, size_t count) {
        if (code) return end();
        asio::async_write(to, asio::buffer(room.data(), count), [&, self](Code failed, size_t) {
          if (failed) return end();
          pass(from, to, room);
        });
      });
    }
    // Closing cancels what the other direction waits for; its callback then gets an error and
    // comes here again, hence the ignored codes.
    void end() {
      Code ignored;
      outside.lowest_layer().close(ignored);
      inside.close(ignored);
    }
  };

  void accept() {
    acceptor.async_accept([self = shared_from_this()](Code code, tcp::socket socket) {
      // Closing the acceptor also leads here, which ends the chain and releases State.
      if (code) return;
      std::make_shared<Relay>(std::move(socket), *self)->begin();
      self->accept();
    });
  }
};

TlsProxy::TlsProxy(backend::Loop& loop, int plainPort, Certificate certificate)
    : loop_(loop), state_(std::make_shared<State>(loop, plainPort)) {
  const Key authorityKey(EVP_EC_gen("P-256")), key(EVP_EC_gen("P-256"));
  const X509Ptr authority = makeCertificate(authorityKey.get(), "test authority", nullptr, authorityKey.get());
  const std::string host = certificate == Certificate::OtherHost ? "elsewhere.test" : "localhost";
  const X509Ptr x509 =
      makeCertificate(key.get(), host, authority.get(), authorityKey.get(), certificate == Certificate::Expired);
  SSL_CTX_use_certificate(state_->tls.native_handle(), x509.get());
  SSL_CTX_use_PrivateKey(state_->tls.native_handle(), key.get());
  // Otherwise the authority stays unannounced, and clients cannot verify the certificate.
  if (certificate != Certificate::UnknownAuthority) {
    const std::string file = folder_.file("authority.pem");
    std::unique_ptr<BIO, Freed<BIO_free_all>> out(BIO_new_file(file.c_str(), "w"));
    PEM_write_bio_X509(out.get(), authority.get());
    // Closes the file, so that it is complete before its name is passed on.
    out.reset();
    base::trustAuthority(file);
  }
  loop_.call([this] {
    auto& acceptor = state_->acceptor;
    // Port 0 lets the system choose; port() reads the choice back.
    const tcp::endpoint endpoint(asio::ip::address_v4::loopback(), 0);
    acceptor.open(endpoint.protocol());
    acceptor.bind(endpoint);
    acceptor.listen();
    state_->accept();
  });
}

TlsProxy::~TlsProxy() {
  base::trustAuthority({});
  loop_.call([this] { state_->acceptor.close(); });
}

int TlsProxy::port() const { return state_->acceptor.local_endpoint().port(); }

}  // namespace kit
