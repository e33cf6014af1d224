#!/bin/sh
# Installs a package of an update: the viewer, or the bindings for a language. Only the exit code tells if it worked.
[ $# -eq 3 ] || exit 1
exec >/dev/null 2>&1
# Wait for an earlier update: its window may have been closed while its last package was still being installed.
if [ -z "$HAS_TURN" ]; then
    export HAS_TURN=1
    exec flock -o /run/quorbv-update "$0" "$@"
fi
name=$1 package=$3
tree=$2/bindings/$name

unpack() {
    unzip -q -d "$tree" "$package" || exit 1
}

# Unpacks the package and enters its folder, or exits: the next steps work on whatever is in the current directory.
enter() {
    unpack
    cd "$tree/$1" || exit 1
}

# The new version is installed even if the old one can't be removed.
case $name in
quorbv)
    dpkg --info "$package" || exit 1 # else the board would end up without any viewer
    apt-get remove --purge quorbv -y
    dpkg -i "$package"
    ;;
c)
    enter source
    rm -f /usr/lib/libquenlo.so
    make && make prefix=/usr install && make clean
    ;;
csharp)
    enter .
    rm -f /usr/lib/Quenlo.dll
    cp -f Quenlo.dll /usr/lib
    ;;
delphi)
    enter source
    rm -rf /usr/lib/fpc/default/units/arm-linux/quenlo
    fpcmake && make FPCDIR=/usr/lib/fpc/default && make FPCDIR=/usr/lib/fpc/default install && make clean
    ;;
java | matlab | vbnet)
    unpack
    ;;
javascript)
    enter nodejs
    npm uninstall -g quenlo
    npm install -g ./quenlo.tgz
    ;;
perl)
    enter source
    cpanm -f --uninstall Quenlo
    { find . -exec touch {} + && perl Makefile.PL && make all; } || make all
    make install
    ;;
php)
    enter .
    pear uninstall __uri/Quenlo
    pear install ./Quenlo.tgz
    ;;
python)
    enter source
    # Remove old eggs from both versions of Python, which would prefer them to the new installation.
    pip uninstall quenlo -y
    pip3 uninstall quenlo -y
    python2 setup.py install && python3 setup.py install
    ;;
ruby)
    enter .
    gem uninstall quenlo
    gem install --local --no-document ./quenlo.gem
    ;;
shell)
    enter .
    rm -f /usr/local/bin/quenlo /etc/bash_completion.d/quenlo-bash-completion.sh
    cp -f quenlo /usr/local/bin && cp -f quenlo-bash-completion.sh /etc/bash_completion.d
    ;;
esac || exit 1
